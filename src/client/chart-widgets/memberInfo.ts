import { isPointRecord } from "../../shared/charts/options.ts";
import { formatInFull, formatOfValues } from "../../shared/charts/template.ts";
import { isNegative } from "../../shared/charts/tiles/cells.ts";
import { decodeBase64 } from "../../shared/core/base64.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { MemberField, MemberReference } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import { xOf } from "./dateSelection.ts";
import { stackingOf } from "./preparation/withSeries.ts";
import type {
  MemberStep,
  WidgetChart,
  WidgetPoint,
  WidgetPointRecord,
  WidgetSeries,
} from "./WidgetChart.ts";

/** A step down to a member, as the server is told of it. */
interface DrillAction {
  readonly keyId: number | null;
  readonly dimId: number | null;
  readonly hostCode: string | undefined;
  readonly memberDescription: string | undefined;
}

/** A step down to a member of a cross tab, which has two levels of them. */
export interface CellStep {
  readonly keyDim: unknown;
  readonly encodedHostCode: string | undefined;
  readonly memberDescription: string;
  readonly isCrossBy?: true;
  readonly index?: number;
}

/** Everything that a chart knows of a tapped member. */
export interface ChartMember extends MemberReference {
  readonly dataFields: readonly MemberField[];
  readonly drillActions: readonly (DrillAction | CellStep)[];
}

export interface TappedPlace {
  readonly chart: WidgetChart;
  readonly widget: Widget;
  /** Place along the axis or, of a point, in its series. */
  readonly index: number;
}

export interface TappedPoint extends TappedPlace {
  readonly texts: Texts;
  readonly locale: string;
  readonly series: number;
}

export function recordOf(point: WidgetPoint | undefined): WidgetPointRecord {
  if (isPointRecord(point)) return point;
  if (typeof point !== "object" || point === null) return { y: point ?? null };
  const [x, y = null] = point;
  return { ...(typeof x === "number" && { x }), y };
}

export function pointAt({ chart, series, index }: TappedPoint): WidgetPointRecord {
  return recordOf(chart.series?.[series]?.data?.[index]);
}

/**
 * What a series has at a place along the axis. Members without a value may be missing (strict:
 * `leaveOutEmptyPoints`): then the others say by `x` where they stand.
 */
function findAt({ data = [] }: WidgetSeries, place: number): WidgetPointRecord | undefined {
  const isThere = (point: WidgetPoint, index: number) => xOf(point, index) === place;
  const usual = data[place];
  const found = usual !== undefined && isThere(usual, place) ? usual : data.find(isThere);
  return found === undefined ? undefined : recordOf(found);
}

/** The host code of the member at a place along the axis. */
export function hostCodeAt({ series = [], xAxis }: WidgetChart, place: number): string | undefined {
  const hostCodes = series.map((one) => findAt(one, place)?.hostCode);
  const encoded = xAxis?.[0]?.categoryEncodedHostCodes?.[place];
  return hostCodes.find(Boolean) ?? (encoded ? decodeBase64(encoded) : undefined);
}

/** Members run along the axis by their place in its lists, which a point may name. */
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

/** The level that the member belongs to, and the way down to it. */
export function describeDrill({ drillableBys, firstBy }: Widget, path: readonly MemberStep[]) {
  const { keyId = null, dimId = null } = firstBy ?? {};
  const drillActions = path.map(({ hostCode, description }) => ({
    keyId,
    dimId,
    hostCode,
    memberDescription: description,
  }));
  const below = path.length > 1 ? drillableBys[path.length - 1] : undefined;
  // A key's own members have a dimension for servers, too.
  const level = below ? { dimId: -1, ...below } : firstBy;
  return {
    ...(level?.keyId !== undefined && { keyId: level.keyId }),
    ...(level?.dimId !== undefined && { dimId: level.dimId }),
    drillActions,
  };
}

/** In the server's words or, where it has none, in full as the point's label would say it. */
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
  const format = formatOfValues(labels?.format, stackingOf(series, chart) === "percent");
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

/** The key members that a point stands for, then its host code, then its value. */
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

/** Who a point stands for, and the way down to them. */
export function identify(tapped: TappedPoint) {
  const { chart, series, widget } = tapped;
  const point = pointAt(tapped);
  const drill = describeDrill(widget, pathOf(tapped, point));
  const [onlyAction] = drill.drillActions.length === 1 ? drill.drillActions : [];
  if (point.isHostCodePersistent === false) return { hostCode: onlyAction?.hostCode, ...drill };
  // Where members are divided, the series has the code of a part.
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
  return { ...told, ...identify(tapped) };
}

/** Tells of the point alone. */
export function describePoint(tapped: TappedPoint): ChartMember {
  return describeWith(tapped, valueFieldsOf(tapped));
}

/** Tells of the whole bar that the point is a piece of. */
export function describeBar(tapped: TappedPoint): ChartMember {
  const { chart, index } = tapped;
  const place = pointAt(tapped).x ?? index;
  const pieces = (chart.series ?? []).flatMap((series) => {
    const point = findAt(series, place);
    return point ? [fieldOf(tapped, series, point, Boolean(point.hostCode))] : [];
  });
  return describeWith(tapped, pieces);
}

/** What a member has at one date. */
export function describeMemberAtDate(tapped: TappedPoint): ChartMember {
  const series = tapped.chart.series?.[tapped.series] ?? {};
  const point = pointAt(tapped);
  const fieldValue = describeValue(tapped, series, point);
  return {
    name: series.name ?? "",
    dataFields: [{ fieldName: point.dateString ?? "", fieldValue }],
    ...identify(tapped),
  };
}

/** A line stands for a member, or for a measure of all of them. */
export function describeLine(tapped: TappedPoint): ChartMember {
  const isOfMember = identify(tapped).hostCode !== undefined;
  return isOfMember ? describeMemberAtDate(tapped) : describePoint(tapped);
}

/** All that the chart knows of one date. */
export function describeDate(tapped: TappedPoint): ChartMember {
  const { chart } = tapped;
  const point = pointAt(tapped);
  return {
    name: point.dateString ?? "",
    dataFields: chart.tooltipDataMap ? dateFieldsOf(chart, point) : valueFieldsOf(tapped),
    ...identify(tapped),
  };
}

/** The member that a name along the axis stands for; none where several share it, as "Others". */
export function describeMember(tapped: TappedPlace): ChartMember | undefined {
  const { chart, index } = tapped;
  const path = pathOf(tapped, {});
  const hostCode = hostCodeAt(chart, index) ?? path.at(-1)?.hostCode;
  if (!hostCode) return undefined;
  const [first = {}] = chart.series ?? [];
  const name =
    memberNameOf(chart, index, findAt(first, index) ?? {}) || path.at(-1)?.description || "";
  return { name, hostCode, dataFields: [], ...describeDrill(tapped.widget, path) };
}
