import { isPointRecord } from "../../shared/charts/options.ts";
import { formatWithAllDigits, templateForValueLabels } from "../../shared/charts/template.ts";
import { isNegativeCell } from "../../shared/charts/tiles/cells.ts";
import { decodeHostCode } from "../../shared/core/base64.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { MemberField, MemberReference } from "../widgets/TappedMember.ts";
import type { Widget } from "../widgets/Widget.ts";
import { getAxisPosition } from "./dateSelection.ts";
import { getStacking } from "./preparation/mapSeries.ts";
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
export interface CrossTabStep {
  readonly keyDim: unknown;
  readonly encodedHostCode: string | undefined;
  readonly memberDescription: string;
  readonly isCrossBy?: true;
  readonly index?: number;
}

/** A tapped member or date with its figures, and the steps that drill into it. */
export interface ChartMember extends MemberReference {
  readonly dataFields: readonly MemberField[];
  readonly drillActions: readonly (DrillAction | CrossTabStep)[];
}

export interface TappedPosition {
  readonly chart: WidgetChart;
  readonly widget: Widget;
  /** The index of the tapped name on the axis or, in `TappedPoint`, of the point in its series. */
  readonly index: number;
}

export interface TappedPoint extends TappedPosition {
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

export function getTappedPoint({ chart, series, index }: TappedPoint): WidgetPointRecord {
  return toPointRecord(chart.series?.[series]?.data?.[index]);
}

/**
 * Returns the point at a position on the axis. Servers may leave out points without a value. The others then
 * have their position as `x` (strict: `leaveOutEmptyPoints`).
 */
function findPointAt({ data = [] }: WidgetSeries, position: number): WidgetPointRecord | undefined {
  const isAtPosition = (point: WidgetPoint, index: number) =>
    getAxisPosition(point, index) === position;
  const usual = data[position];
  const found =
    usual !== undefined && isAtPosition(usual, position) ? usual : data.find(isAtPosition);
  return found === undefined ? undefined : toPointRecord(found);
}

export function findHostCode(
  { series = [], xAxis }: WidgetChart,
  position: number,
): string | undefined {
  const hostCodes = series.map((one) => findPointAt(one, position)?.hostCode);
  const encoded = xAxis?.[0]?.categoryEncodedHostCodes?.[position];
  return hostCodes.find(Boolean) ?? (encoded ? decodeHostCode(encoded) : undefined);
}

/** If a point has an `x`, it is the index of its member on the axis. */
function getMemberName({ xAxis }: WidgetChart, index: number, point: WidgetPointRecord): string {
  return xAxis?.[0]?.categories?.[point.x ?? index] ?? point.name ?? "";
}

function getMemberPath(
  { chart, index }: TappedPosition,
  { memberPath, x }: WidgetPointRecord,
): readonly MemberStep[] {
  const path = memberPath ?? chart.xAxis?.[0]?.categoryMemberPaths?.[x ?? index] ?? [];
  return path.map((step) => (typeof step === "string" ? { hostCode: step } : step));
}

/** Returns the key and dimension of a member, and the steps that drill into it. */
export function createDrillFields(
  { drillableBys, firstBy }: Widget,
  memberPath: readonly MemberStep[],
) {
  const { keyId = null, dimId = null } = firstBy ?? {};
  const drillActions = memberPath.map(({ hostCode, description }) => ({
    keyId,
    dimId,
    hostCode,
    memberDescription: description,
  }));
  const below = memberPath.length > 1 ? drillableBys[memberPath.length - 1] : undefined;
  // For members of the key itself, servers expect the dimension -1.
  const level = below ? { dimId: -1, ...below } : firstBy;
  return {
    ...(level?.keyId !== undefined && { keyId: level.keyId }),
    ...(level?.dimId !== undefined && { dimId: level.dimId }),
    drillActions,
  };
}

/**
 * Returns the server's text for the value of a point. Without one, formats the value like the chart's labels,
 * but with all digits.
 */
export function formatPointValue(
  { chart, locale }: TappedPoint,
  series: WidgetSeries,
  point: WidgetPointRecord,
): string {
  const { description, originalY, uncappedY, value, y } = point;
  const size = value && isNegativeCell(point) ? -value : value;
  const figure = originalY ?? uncappedY ?? y ?? size;
  if (description !== undefined || typeof figure !== "number") return description ?? "";
  const { labels } = chart.yAxis?.[series.yAxis ?? 0] ?? {};
  const format = templateForValueLabels(labels?.format, getStacking(series, chart) === "percent");
  return formatWithAllDigits(figure, locale, format);
}

function createField(
  tapped: TappedPoint,
  series: WidgetSeries,
  point: WidgetPointRecord,
  isSelectable: boolean,
): MemberField {
  return {
    fieldName: series.name ?? "",
    fieldValue: formatPointValue(tapped, series, point),
    ...(series.column && { columnId: series.column }),
    dateString: point.dateString ?? "",
    isSelectable,
  };
}

function createValueFields(tapped: TappedPoint): MemberField[] {
  const series = tapped.chart.series?.[tapped.series];
  return series ? [createField(tapped, series, getTappedPoint(tapped), false)] : [];
}

function createDateFields(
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
function createMemberFields(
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
export function getHostCodeAndDrillFields(tapped: TappedPoint) {
  const { chart, series, widget } = tapped;
  const point = getTappedPoint(tapped);
  const drill = createDrillFields(widget, getMemberPath(tapped, point));
  const [onlyAction] = drill.drillActions.length === 1 ? drill.drillActions : [];
  if (point.isHostCodePersistent === false) return { hostCode: onlyAction?.hostCode, ...drill };
  // In stacked columns, the host code of the series belongs to a segment, not to the whole column. Use it
  // only if there is no other.
  const hostCode = point.hostCode ?? onlyAction?.hostCode ?? chart.series?.[series]?.hostCode;
  return { hostCode, ...drill };
}

function createChartMember(tapped: TappedPoint, values: MemberField[]): ChartMember {
  const { chart, index, texts } = tapped;
  const point = getTappedPoint(tapped);
  const { memberTooltipInfo } = point;
  const description = memberTooltipInfo
    ? { name: "", dataFields: createMemberFields(memberTooltipInfo, texts, values) }
    : { name: getMemberName(chart, index, point), dataFields: values };
  return { ...description, ...getHostCodeAndDrillFields(tapped) };
}

export function getPointMember(tapped: TappedPoint): ChartMember {
  return createChartMember(tapped, createValueFields(tapped));
}

/** Returns the member whose bar was tapped. Its figures are those of all segments of the bar. */
export function getBarMember(tapped: TappedPoint): ChartMember {
  const { chart, index } = tapped;
  const position = getTappedPoint(tapped).x ?? index;
  const segments = (chart.series ?? []).flatMap((series) => {
    const point = findPointAt(series, position);
    return point ? [createField(tapped, series, point, Boolean(point.hostCode))] : [];
  });
  return createChartMember(tapped, segments);
}

/** Returns the member of a series, with its value on the tapped date. */
export function getMemberAtDate(tapped: TappedPoint): ChartMember {
  const series = tapped.chart.series?.[tapped.series] ?? {};
  const point = getTappedPoint(tapped);
  const fieldValue = formatPointValue(tapped, series, point);
  return {
    name: series.name ?? "",
    dataFields: [{ fieldName: point.dateString ?? "", fieldValue }],
    ...getHostCodeAndDrillFields(tapped),
  };
}

/** A line shows either a single member, or a measure of all members. */
export function getLineMember(tapped: TappedPoint): ChartMember {
  const isOfMember = getHostCodeAndDrillFields(tapped).hostCode !== undefined;
  return isOfMember ? getMemberAtDate(tapped) : getPointMember(tapped);
}

/** Returns the tapped date in place of a member, with all figures of this date. */
export function getTappedDate(tapped: TappedPoint): ChartMember {
  const { chart } = tapped;
  const point = getTappedPoint(tapped);
  return {
    name: point.dateString ?? "",
    dataFields: chart.tooltipDataMap ? createDateFields(chart, point) : createValueFields(tapped),
    ...getHostCodeAndDrillFields(tapped),
  };
}

/**
 * Returns the member whose name on the axis was tapped. Returns undefined if the name stands for several
 * members, such as "Others".
 */
export function getAxisMember(tapped: TappedPosition): ChartMember | undefined {
  const { chart, index } = tapped;
  const path = getMemberPath(tapped, {});
  const hostCode = findHostCode(chart, index) ?? path.at(-1)?.hostCode;
  if (!hostCode) return undefined;
  const [first = {}] = chart.series ?? [];
  const name =
    getMemberName(chart, index, findPointAt(first, index) ?? {}) || path.at(-1)?.description || "";
  return { name, hostCode, dataFields: [], ...createDrillFields(tapped.widget, path) };
}
