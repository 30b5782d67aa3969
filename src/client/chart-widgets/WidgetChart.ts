import type {
  ChartOptions,
  LegendOptions,
  MainAxisOptions,
  PointRecord,
  SeriesDefaults,
  SeriesOptions,
  TextStyle,
  ValueAxisOptions,
} from "../../shared/charts/options.ts";

/** A chart as the server sends it: options of the chart engine, and fields that only the client uses. */
export interface WidgetChart extends ChartOptions {
  readonly series?: readonly WidgetSeries[];
  readonly xAxis?: readonly WidgetMemberAxis[];
  readonly yAxis?: readonly WidgetValueAxis[];
  readonly plotOptions?: { readonly [type: string]: WidgetSeriesDefaults };
  readonly legend?: WidgetLegend;
  /** With false, the value axes always include zero, whatever the widget's properties say. */
  readonly canUseDynamicScaling?: boolean;
  /** The figures that the panel about a date shows, by the `dateStringDataIndex` of the date's points. */
  readonly tooltipDataMap?: { readonly [dateIndex: string]: readonly TooltipEntry[] };
}

export interface WidgetSeriesDefaults extends SeriesDefaults {
  /** With "point", the legend lists points instead of series. Only used in the defaults for all series. */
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
  /** The column with the same values as this series, when the widget shows a grid. */
  readonly column?: string;
  readonly useHighlightColors?: boolean;
  /** Whether the legend lists the members of the first group-by instead of the series. */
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
  /** The change from the previous period, such as "+1%". */
  readonly changeValue?: string;
  /** With false, the point belongs to no member, even if it has a host code. */
  readonly isHostCodePersistent?: boolean;
  readonly memberPath?: readonly MemberStep[];
  readonly memberTooltipInfo?: readonly KeyMember[];
  readonly dateString?: string;
  readonly dateStringDataIndex?: string;
  /** The actual value, if `y` was limited to fit the axis. */
  readonly originalY?: number;
}

/** One of the members to which a point belongs. The panel about the point lists all of them. */
export interface KeyMember {
  readonly keyDimName?: string;
  readonly memberText?: string;
  readonly hostCode?: string;
}

export interface MemberStep {
  readonly hostCode?: string;
  readonly description?: string;
}

export interface WidgetMemberAxis extends MainAxisOptions {
  readonly categoryOffSets?: readonly number[];
}

export interface WidgetValueAxis extends ValueAxisOptions {
  /** Whether to draw a line at zero. */
  readonly plotOriginLine?: boolean;
}

export interface TooltipEntry {
  readonly key?: string;
  readonly value?: string;
  readonly seriesId?: string;
  readonly canSpawn?: boolean;
}
