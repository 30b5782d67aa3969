import type {
  CategoryGroup,
  ChartOptions,
  MemberAxisOptions,
  PlotBand,
  PlotLine,
  PointRecord,
  SeriesDefaults,
  SeriesOptions,
  TextStyle,
  ValueAxisOptions,
} from "../../shared/charts/options.ts";
import { isObject, toList, withoutNullsWithin } from "../../shared/core/json.ts";

/** A chart as the server sends it: the engine's options, and what only the client reads. */
export interface WidgetChart extends ChartOptions {
  readonly series?: readonly WidgetSeries[];
  readonly xAxis?: readonly WidgetMemberAxis[];
  readonly yAxis?: readonly WidgetValueAxis[];
  readonly plotOptions?: {
    /** Of all series, "point": the legend names each point, not each series. */
    readonly [type: string]: SeriesDefaults & { readonly legendType?: string };
  };
  readonly legend?: ChartOptions["legend"] & {
    readonly reversed?: boolean;
    readonly itemStyle?: TextStyle;
    readonly itemHiddenStyle?: TextStyle;
  };
  /** False: the value axes keep zero, whatever the widget's properties say. */
  readonly canUseDynamicScaling?: boolean;
  /** What each date's panel lists, by the date's text. */
  readonly tooltipDataMap?: { readonly [dateIndex: string]: readonly TooltipEntry[] };
}

export interface WidgetSeries extends SeriesOptions {
  readonly data?: readonly WidgetPoint[];
  readonly hostCode?: string;
  /** Column of the widget's grid that holds the same values. */
  readonly column?: string;
  readonly useHighlightColors?: boolean;
  /** The legend names the members of the first group, which are points of all series. */
  readonly isFirstByLegend?: boolean;
  readonly coloredRanges?: ColoredRanges;
  readonly markerType?: string;
  readonly markerRadius?: number;
}

interface ColoredRanges {
  readonly red?: { readonly customColor?: string };
  readonly green?: { readonly customColor?: string };
}

export type WidgetPoint = NonNullable<SeriesOptions["data"]>[number] | WidgetPointRecord;

export interface WidgetPointRecord extends PointRecord {
  readonly hostCode?: string;
  /** How a cell differs from the time before. */
  readonly changeValue?: string;
  /** False: the point stands for no member. */
  readonly isHostCodePersistent?: boolean;
  readonly memberPath?: readonly MemberStep[];
  readonly memberTooltipInfo?: readonly {
    readonly keyDimName?: string;
    readonly memberText?: string;
    readonly hostCode?: string;
  }[];
  readonly dateString?: string;
  readonly dateStringDataIndex?: string;
  /** The value itself, where `y` was cut to fit the axis. */
  readonly originalY?: number;
  /** The same, where the server cut `y` to fit a gauge's scale. */
  readonly uncappedY?: number | null;
}

export interface MemberStep {
  readonly hostCode?: string;
  readonly description?: string;
}

export interface WidgetMemberAxis extends MemberAxisOptions {
  readonly categoryOffSets?: readonly number[];
  readonly plotBands?: readonly PlotBand[];
  readonly plotLines?: readonly PlotLine[];
}

export interface WidgetValueAxis extends ValueAxisOptions {
  /** Draws a line at zero. */
  readonly plotOriginLine?: boolean;
}

interface TooltipEntry {
  readonly key?: string;
  readonly value?: string;
  readonly seriesId?: string;
  readonly canSpawn?: boolean;
}

/** Of one that stands alone, a list. */
function recordsIn<T extends object>(given: readonly T[]): readonly T[] {
  const list: readonly T[] = Array.isArray(given) ? given : [given];
  return list.filter((one) => typeof one === "object" && one !== null && !Array.isArray(one));
}

function readSeries({ data, ...series }: WidgetSeries): WidgetSeries {
  return { ...series, ...(Array.isArray(data) && { data }) };
}

function readAxis<Axis extends WidgetMemberAxis | WidgetValueAxis>(axis: Axis): Axis {
  const { plotBands, plotLines } = axis;
  return {
    ...axis,
    ...(plotBands && { plotBands: recordsIn(plotBands) }),
    ...(plotLines && { plotLines: recordsIn(plotLines) }),
  };
}

/** The members that points name by their place have two names themselves. */
function readMemberAxis(given: WidgetMemberAxis & { readonly names?: unknown }): WidgetMemberAxis {
  const { names, categories = names, groupedCategories, ...axis } = readAxis(given);
  return {
    ...axis,
    ...(Array.isArray(categories) && { categories: categories.map(nameOf) }),
    ...(groupedCategories && { groupedCategories: readGroup(groupedCategories) }),
  };
}

function readGroup({ name, categories }: CategoryGroup): CategoryGroup {
  const read = (one: unknown) => (isObject(one) ? readGroup(one) : nameOf(one));
  return { name: nameOf(name), categories: toList(categories).map(read) };
}

/** Years are names, too. */
function nameOf(given: unknown): string {
  return typeof given === "string" || typeof given === "number" ? String(given) : "";
}

/** Takes a server's JSON as a chart; lists that are none, or hold something else, are left out. */
export function readWidgetChart(json: object): WidgetChart {
  const { series, xAxis, yAxis, ...rest } = withoutNullsWithin(json as WidgetChart);
  return {
    ...rest,
    ...(series && { series: recordsIn(series).map(readSeries) }),
    ...(xAxis && { xAxis: recordsIn(xAxis).map(readMemberAxis) }),
    ...(yAxis && { yAxis: recordsIn(yAxis).map(readAxis) }),
  };
}
