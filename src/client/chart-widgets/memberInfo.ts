import { isPointRecord } from "../../shared/charts/options.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { readKeyDimension } from "../widgets/keyDimension.ts";
import type { MemberReference } from "../widgets/TappedMember.ts";
import type { WidgetContext } from "../widgets/Widget.ts";
import { type ChartKind, chartKinds } from "./preparation/chartKinds.ts";
import { readDescription } from "./scattergram/readDescription.ts";
import type {
  MemberStep,
  WidgetChart,
  WidgetPoint,
  WidgetPointRecord,
  WidgetSeries,
} from "./WidgetChart.ts";

/** One line of the panel that tells about a tapped point. */
export interface DataField {
  readonly fieldName: string;
  readonly fieldValue: string;
  readonly columnId?: string;
  readonly rowId?: string;
  readonly dateString?: string;
  /** A tap on the line opens the figures behind it. */
  readonly isSelectable?: boolean;
}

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
  readonly dataFields: readonly DataField[];
  readonly drillActions: readonly (DrillAction | CellStep)[];
}

export interface TappedPlace {
  readonly chart: WidgetChart;
  readonly context: WidgetContext | undefined;
  /** Place along the axis or, of a point, in its series. */
  readonly index: number;
}

export interface TappedPoint extends TappedPlace {
  readonly kind: ChartKind;
  readonly texts: Texts;
  readonly series: number;
}

export function recordOf(point: WidgetPoint | undefined): WidgetPointRecord {
  if (isPointRecord(point)) return point;
  if (typeof point !== "object" || point === null) return { y: point ?? null };
  const [x, y = null] = point;
  return { ...(typeof x === "number" && { x }), y };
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
export function describeDrill(
  { context }: Pick<TappedPlace, "context">,
  path: readonly MemberStep[],
) {
  const { keyId = null, dimId = null } = readKeyDimension(context?.selectedFirstBy) ?? {};
  const drillActions = path.map(({ hostCode, description }) => ({
    keyId,
    dimId,
    hostCode,
    memberDescription: description,
  }));
  return { ...(keyId !== null && { keyId }), ...(dimId !== null && { dimId }), drillActions };
}

export function describeValue(point: WidgetPointRecord): string {
  return point.description ?? String(point.originalY ?? point.y ?? point.value ?? "");
}

function fieldOf(series: WidgetSeries, point: WidgetPointRecord, isSelectable: boolean): DataField {
  return {
    fieldName: series.name ?? "",
    fieldValue: describeValue(point),
    ...(series.column && { columnId: series.column }),
    dateString: point.dateString ?? "",
    isSelectable,
  };
}

/** An exception chart tells about the whole bar, every other about the point alone. */
function fieldsOf({ chart, kind, series, index }: TappedPoint): DataField[] {
  const isException = kind === chartKinds.exception;
  const all = chart.series ?? [];
  return all
    .filter((_, place) => isException || place === series)
    .map((one) => {
      const point = recordOf(one.data?.[index]);
      return fieldOf(one, point, isException && Boolean(point.hostCode));
    });
}

function dateFieldsOf(
  { tooltipDataMap }: WidgetChart,
  { dateStringDataIndex = "" }: WidgetPointRecord,
): DataField[] {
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
  value: DataField[],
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

/** What to tell about a tapped point, by the kind of its chart. */
function getTooltipConfig(
  tapped: TappedPoint,
  point: WidgetPointRecord,
): { name: string; dataFields: readonly DataField[] } {
  const { chart, kind, series, index, texts } = tapped;
  const own = chart.series?.[series] ?? {};
  if (kind === chartKinds.shareTrend) {
    return {
      name: own.name ?? "",
      dataFields: [{ fieldName: point.dateString ?? "", fieldValue: describeValue(point) }],
    };
  }
  if (kind === chartKinds.scattergram)
    return { name: point.name ?? "", dataFields: readDescription(point.description, texts) };
  const fields = fieldsOf(tapped);
  if (kind === chartKinds.exceptionOverTime) {
    const dataFields = chart.tooltipDataMap ? dateFieldsOf(chart, point) : fields;
    return { name: point.dateString ?? "", dataFields };
  }
  const { memberTooltipInfo } = point;
  if (memberTooltipInfo)
    return { name: "", dataFields: keyFieldsOf(memberTooltipInfo, texts, fields) };
  return { name: memberNameOf(chart, index, point), dataFields: fields };
}

export function describePoint(tapped: TappedPoint): ChartMember {
  const { chart, series, index } = tapped;
  const own = chart.series?.[series] ?? {};
  const point = recordOf(own.data?.[index]);
  const drill = describeDrill(tapped, pathOf(tapped, point));
  const ownHostCode =
    point.isHostCodePersistent === false ? undefined : (point.hostCode ?? own.hostCode);
  const [onlyAction] = drill.drillActions.length === 1 ? drill.drillActions : [];
  return {
    ...getTooltipConfig(tapped, point),
    hostCode: ownHostCode ?? onlyAction?.hostCode,
    ...drill,
  };
}

/** The member that a name along the axis stands for; none where several share it, as "Others". */
export function describeMember(tapped: TappedPlace): ChartMember | undefined {
  const { chart, index } = tapped;
  const points = (chart.series ?? []).map(({ data }) => recordOf(data?.[index]));
  const path = pathOf(tapped, {});
  const hostCode = points.find((point) => point.hostCode)?.hostCode ?? path.at(-1)?.hostCode;
  if (!hostCode) return undefined;
  const name = memberNameOf(chart, index, points[0] ?? {}) || path.at(-1)?.description || "";
  return { name, hostCode, dataFields: [], ...describeDrill(tapped, path) };
}
