import { isPointRecord } from "../../shared/charts/options.ts";
import { formatInFull, templateForValueLabels } from "../../shared/charts/template.ts";
import { isNegative } from "../../shared/charts/tiles/cells.ts";
import { decodeHostCode } from "../../shared/core/base64.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { MemberField, MemberReference } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import { xOf } from "./dateSelection.ts";
import { stackingOf } from "./preparation/mapSeries.ts";
import type {
  MemberStep,
  WidgetChart,
  WidgetPoint,
  WidgetPointRecord,
  WidgetSeries,
} from "./WidgetChart.ts";

/** A step that drills into a member, in the server's format. */
interface DrillAction {
  readonly keyId: number | null;
  readonly dimId: number | null;
  readonly hostCode: string | undefined;
  readonly memberDescription: string | undefined;
}

/**
 * A step that drills into a member of a cross tab. With `isCrossBy`, the member belongs to the second
 * group-by.
 */
export interface CellStep {
  readonly keyDim: unknown;
  readonly encodedHostCode: string | undefined;
  readonly memberDescription: string;
  readonly isCrossBy?: true;
  readonly index?: number;
}

/** A tapped member with its figures, and the steps that drill into it. */
export interface ChartMember extends MemberReference {
  readonly dataFields: readonly MemberField[];
  readonly drillActions: readonly (DrillAction | CellStep)[];
}

export interface TappedPlace {
  readonly chart: WidgetChart;
  readonly widget: Widget;
  /** The position on the axis or, for a point, in its series. */
  readonly index: number;
}

export interface TappedPoint extends TappedPlace {
  readonly texts: Texts;
  readonly locale: string;
  readonly series: number;
}

export function toPointRecord(point: WidgetPoint | undefined): WidgetPointRecord {
  if (isPointRecord(point)) return point;
  if (typeof point !== "object" || point === null) return { y: point ?? null };
  const [x, y = null] = point;
  return { ...(typeof x === "number" && { x }), y };
}

export function pointAt({ chart, series, index }: TappedPoint): WidgetPointRecord {
  return toPointRecord(chart.series?.[series]?.data?.[index]);
}

/**
 * Returns the point at a position on the axis. Servers may leave out points without a value. The others then
 * have their position as `x` (strict: `leaveOutEmptyPoints`).
 */
function findPointAt({ data = [] }: WidgetSeries, place: number): WidgetPointRecord | undefined {
  const isThere = (point: WidgetPoint, index: number) => xOf(point, index) === place;
  const usual = data[place];
  const found = usual !== undefined && isThere(usual, place) ? usual : data.find(isThere);
  return found === undefined ? undefined : toPointRecord(found);
}

export function hostCodeAt({ series = [], xAxis }: WidgetChart, place: number): string | undefined {
  const hostCodes = series.map((one) => findPointAt(one, place)?.hostCode);
  const encoded = xAxis?.[0]?.categoryEncodedHostCodes?.[place];
  return hostCodes.find(Boolean) ?? (encoded ? decodeHostCode(encoded) : undefined);
}

/** If a point has an `x`, it is the index of its member on the axis. */
function memberNameOf({ xAxis }: WidgetChart, index: number, point: WidgetPointRecord): string {
  return xAxis?.[0]?.categories?.[point.x ?? index] ?? point.name ?? "";
}

function pathOf(
  { chart, index }: TappedPlace,
  { memberPath, x }: WidgetPointRecord,
): readonly MemberStep[] {
  const path = memberPath ?? chart.xAxis?.[0]?.categoryMemberPaths?.[x ?? index] ?? [];
  return path.map((step) => (typeof step === "string" ? { hostCode: step } : step));
}

/** Returns the key and dimension of a member, and the steps that drill into it. */
export function drillFieldsOf({ drillableBys, firstBy }: Widget, path: readonly MemberStep[]) {
  const { keyId = null, dimId = null } = firstBy ?? {};
  const drillActions = path.map(({ hostCode, description }) => ({
    keyId,
    dimId,
    hostCode,
    memberDescription: description,
  }));
  const below = path.length > 1 ? drillableBys[path.length - 1] : undefined;
  // For members of the key itself, servers expect the dimension -1.
  const level = below ? { dimId: -1, ...below } : firstBy;
  return {
    ...(level?.keyId !== undefined && { keyId: level.keyId }),
    ...(level?.dimId !== undefined && { dimId: level.dimId }),
    drillActions,
  };
}

/**
 * Returns the server's text for a value. Without one, writes the value like the label of its point, but with
 * all digits.
 */
export function describeValue(
  { chart, locale }: TappedPoint,
  series: WidgetSeries,
  point: WidgetPointRecord,
): string {
  const { description, originalY, uncappedY, value, y } = point;
  const size = value && isNegative(point) ? -value : value;
  const figure = originalY ?? uncappedY ?? y ?? size;
  if (description !== undefined || typeof figure !== "number") return description ?? "";
  const { labels } = chart.yAxis?.[series.yAxis ?? 0] ?? {};
  const format = templateForValueLabels(labels?.format, stackingOf(series, chart) === "percent");
  return formatInFull(figure, locale, format);
}

function fieldOf(
  tapped: TappedPoint,
  series: WidgetSeries,
  point: WidgetPointRecord,
  isSelectable: boolean,
): MemberField {
  return {
    fieldName: series.name ?? "",
    fieldValue: describeValue(tapped, series, point),
    ...(series.column && { columnId: series.column }),
    dateString: point.dateString ?? "",
    isSelectable,
  };
}

function valueFieldsOf(tapped: TappedPoint): MemberField[] {
  const series = tapped.chart.series?.[tapped.series];
  return series ? [fieldOf(tapped, series, pointAt(tapped), false)] : [];
}

function dateFieldsOf(
  { tooltipDataMap }: WidgetChart,
  { dateStringDataIndex = "" }: WidgetPointRecord,
): MemberField[] {
  const entries =
    tooltipDataMap && Object.hasOwn(tooltipDataMap, dateStringDataIndex)
      ? tooltipDataMap[dateStringDataIndex]
      : [];
  return (entries ?? []).map(({ key = "", value = "", seriesId, canSpawn }) => ({
    fieldName: key,
    fieldValue: value,
    rowId: dateStringDataIndex,
    ...(seriesId && { columnId: seriesId }),
    isSelectable: canSpawn === true,
  }));
}

/** Lists the members to which a point belongs, then the host code of the last one, then the value. */
function keyFieldsOf(
  infos: NonNullable<WidgetPointRecord["memberTooltipInfo"]>,
  texts: Texts,
  value: MemberField[],
) {
  const hostCode = infos.at(-1)?.hostCode;
  return [
    ...infos.map(({ keyDimName = "", memberText = "" }) => ({
      fieldName: keyDimName,
      fieldValue: memberText,
    })),
    ...(hostCode ? [{ fieldName: texts.INTERNAL_ID, fieldValue: hostCode }] : []),
    ...value.slice(0, 1),
  ];
}

/** Returns the host code of a point's member, and the steps that drill into it. */
export function identifyMember(tapped: TappedPoint) {
  const { chart, series, widget } = tapped;
  const point = pointAt(tapped);
  const drill = drillFieldsOf(widget, pathOf(tapped, point));
  const [onlyAction] = drill.drillActions.length === 1 ? drill.drillActions : [];
  if (point.isHostCodePersistent === false) return { hostCode: onlyAction?.hostCode, ...drill };
  // The host code of the series comes last, because in stacked columns, it is that of a segment.
  const hostCode = point.hostCode ?? onlyAction?.hostCode ?? chart.series?.[series]?.hostCode;
  return { hostCode, ...drill };
}

function describeWith(tapped: TappedPoint, values: MemberField[]): ChartMember {
  const { chart, index, texts } = tapped;
  const point = pointAt(tapped);
  const { memberTooltipInfo } = point;
  const told = memberTooltipInfo
    ? { name: "", dataFields: keyFieldsOf(memberTooltipInfo, texts, values) }
    : { name: memberNameOf(chart, index, point), dataFields: values };
  return { ...told, ...identifyMember(tapped) };
}

export function describePoint(tapped: TappedPoint): ChartMember {
  return describeWith(tapped, valueFieldsOf(tapped));
}

/** Describes the whole bar that contains the tapped segment. */
export function describeBar(tapped: TappedPoint): ChartMember {
  const { chart, index } = tapped;
  const place = pointAt(tapped).x ?? index;
  const pieces = (chart.series ?? []).flatMap((series) => {
    const point = findPointAt(series, place);
    return point ? [fieldOf(tapped, series, point, Boolean(point.hostCode))] : [];
  });
  return describeWith(tapped, pieces);
}

/** Describes a member with its value on the tapped date. */
export function describeMemberAtDate(tapped: TappedPoint): ChartMember {
  const series = tapped.chart.series?.[tapped.series] ?? {};
  const point = pointAt(tapped);
  const fieldValue = describeValue(tapped, series, point);
  return {
    name: series.name ?? "",
    dataFields: [{ fieldName: point.dateString ?? "", fieldValue }],
    ...identifyMember(tapped),
  };
}

/** Describes a point of a line. The line shows either a single member, or a measure of all members. */
export function describeLine(tapped: TappedPoint): ChartMember {
  const isOfMember = identifyMember(tapped).hostCode !== undefined;
  return isOfMember ? describeMemberAtDate(tapped) : describePoint(tapped);
}

/** Describes a date with all its figures. */
export function describeDate(tapped: TappedPoint): ChartMember {
  const { chart } = tapped;
  const point = pointAt(tapped);
  return {
    name: point.dateString ?? "",
    dataFields: chart.tooltipDataMap ? dateFieldsOf(chart, point) : valueFieldsOf(tapped),
    ...identifyMember(tapped),
  };
}

/**
 * Describes the member whose name on the axis was tapped. Returns undefined if the name stands for several
 * members, such as "Others".
 */
export function describeMember(tapped: TappedPlace): ChartMember | undefined {
  const { chart, index } = tapped;
  const path = pathOf(tapped, {});
  const hostCode = hostCodeAt(chart, index) ?? path.at(-1)?.hostCode;
  if (!hostCode) return undefined;
  const [first = {}] = chart.series ?? [];
  const name =
    memberNameOf(chart, index, findPointAt(first, index) ?? {}) || path.at(-1)?.description || "";
  return { name, hostCode, dataFields: [], ...drillFieldsOf(tapped.widget, path) };
}
