import type {
  ChartOptions,
  LegendOptions,
  MemberAxisOptions,
  PointRecord,
  SeriesDefaults,
  SeriesOptions,
  TextStyle,
  ValueAxisOptions,
} from "../../shared/charts/options.ts";

/** A chart as the server sends it: the engine's options, and what only the client reads. */
export interface WidgetChart extends ChartOptions {
  readonly series?: readonly WidgetSeries[];
  readonly xAxis?: readonly WidgetMemberAxis[];
  readonly yAxis?: readonly WidgetValueAxis[];
  readonly plotOptions?: { readonly [type: string]: WidgetSeriesDefaults };
  readonly legend?: WidgetLegend;
  /** False: the value axes keep zero, whatever the widget's properties say. */
  readonly canUseDynamicScaling?: boolean;
  /** What each date's panel lists, by the date's text. */
  readonly tooltipDataMap?: { readonly [dateIndex: string]: readonly TooltipEntry[] };
}

export interface WidgetSeriesDefaults extends SeriesDefaults {
  /** Of all series, "point": the legend names each point, not each series. */
  readonly legendType?: string;
}

export interface WidgetLegend extends LegendOptions {
  readonly reversed?: boolean;
  readonly itemStyle?: TextStyle;
  readonly itemHiddenStyle?: TextStyle;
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

export interface ColoredRanges {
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
  readonly memberTooltipInfo?: readonly KeyMember[];
  readonly dateString?: string;
  readonly dateStringDataIndex?: string;
  /** The value itself, where `y` was cut to fit the axis. */
  readonly originalY?: number;
}

/** One of the key members that a point stands for. */
export interface KeyMember {
  readonly keyDimName?: string;
  readonly memberText?: string;
  readonly hostCode?: string;
}

export interface MemberStep {
  readonly hostCode?: string;
  readonly description?: string;
}

export interface WidgetMemberAxis extends MemberAxisOptions {
  readonly categoryOffSets?: readonly number[];
}

export interface WidgetValueAxis extends ValueAxisOptions {
  /** Draws a line at zero. */
  readonly plotOriginLine?: boolean;
}

export interface TooltipEntry {
  readonly key?: string;
  readonly value?: string;
  readonly seriesId?: string;
  readonly canSpawn?: boolean;
}
