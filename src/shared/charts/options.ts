/**
 * The options that describe a chart. All are optional. Those that the engine doesn't read are not listed
 * here.
 */
export interface ChartOptions {
  readonly chart?: FrameOptions;
  readonly title?: TitleOptions;
  readonly colors?: readonly string[];
  readonly plotOptions?: { readonly [type: string]: SeriesDefaults };
  readonly series?: readonly SeriesOptions[];
  readonly xAxis?: readonly MemberAxisOptions[];
  readonly yAxis?: readonly ValueAxisOptions[];
  readonly colorAxis?: ColorAxisOptions;
  readonly legend?: LegendOptions;
  /** The ratio of width to height for each form of gauge, such as `{ semicircle: 2 }`. */
  readonly aspectRatioMap?: { readonly [form: string]: number };
}

/** Colours points by their `colorValue`, and explains the colours below the chart. */
export interface ColorAxisOptions {
  /** Positions from 0 to 1, with their colours. */
  readonly stops?: GradientStops;
  readonly min?: number | null;
  readonly max?: number | null;
  readonly tickPositions?: readonly number[];
  readonly title?: TitleOptions;
  readonly labels?: { readonly format?: string };
}

export interface LegendOptions {
  /** With false, the colours of the colour axis are not explained. */
  readonly enabled?: boolean;
}

export interface FrameOptions {
  readonly type?: string;
  readonly inverted?: boolean;
  readonly backgroundColor?: string;
  readonly plotBackgroundColor?: string;
  readonly style?: TextStyle;
  /** Top, right, bottom, left. `spacingTop` and the other fields for one side override it. */
  readonly spacing?: readonly number[];
  readonly spacingTop?: number;
  readonly spacingRight?: number;
  readonly spacingBottom?: number;
  readonly spacingLeft?: number;
  readonly marginTop?: number;
  readonly marginRight?: number;
  readonly marginBottom?: number;
  readonly marginLeft?: number;
  /** With "x", a drag along the x axis selects a range. With "xy", a drag selects a box. */
  readonly zoomType?: string;
  /** Whether a drag scrolls the members. True by default. */
  readonly panning?: boolean;
  /** With "semi-circle", a gauge is half a circle instead of a whole one. */
  readonly secondaryShape?: string;
}

export interface TextStyle {
  readonly color?: string;
  readonly fontFamily?: string;
  readonly fontSize?: string | number;
  readonly fontWeight?: string | number;
  readonly textShadow?: string | false;
}

export interface TitleOptions {
  readonly text?: string | null;
  readonly style?: TextStyle;
}

export interface AxisLabelOptions {
  readonly enabled?: boolean;
  /** A template such as "{value} %". */
  readonly format?: string;
  readonly align?: "left" | "center" | "right";
  /** In degrees. Ignored if the axis is vertical. */
  readonly rotation?: number;
  /**
   * The distance in pixels from the axis down to the baseline of its labels. If the axis is vertical, it is
   * measured from the tick.
   */
  readonly y?: number;
  readonly style?: TextStyle;
}

export interface AxisOptions {
  /** With "partial", only the plot lines and bands of the axis are drawn. */
  readonly visible?: boolean | "partial";
  readonly opposite?: boolean;
  readonly reversed?: boolean;
  readonly title?: TitleOptions;
  readonly labels?: AxisLabelOptions;
  readonly lineWidth?: number;
  readonly lineColor?: string;
  readonly tickWidth?: number;
  readonly tickLength?: number;
  readonly tickColor?: string;
  readonly gridLineWidth?: number;
  readonly gridLineColor?: string;
  readonly min?: number | null;
  readonly max?: number | null;
  readonly softMin?: number | null;
  readonly softMax?: number | null;
  readonly tickInterval?: number;
  readonly tickPixelInterval?: number;
  readonly tickPositions?: readonly number[];
  readonly plotLines?: readonly PlotLine[];
  readonly plotBands?: readonly PlotBand[];
}

/** The main axis, which shows members, dates or plain numbers. It is vertical in an inverted chart. */
export interface MemberAxisOptions extends AxisOptions {
  readonly type?: string;
  readonly categories?: readonly string[];
  readonly groupedCategories?: CategoryGroup;
  readonly selectedMember?: {
    readonly index?: number;
    readonly encodedHostCode?: string;
    readonly name?: string;
  };
  /** The indexes of members that are highlighted like the selected one. */
  readonly pinnedMembers?: readonly number[];
  readonly selectedPath?: readonly MemberPathStep[];
  readonly categoryEncodedHostCodes?: readonly (string | null)[];
  readonly categoryMemberPaths?: readonly (readonly MemberPathStep[])[];
  /** With a scrollbar, the axis shows only as many members as fit. */
  readonly scrollbar?: { readonly enabled?: boolean };
  /** The largest share of the chart's width that labels can take, from 0 to 1. */
  readonly forceAxisLabelWidthCapPercentage?: number;
  readonly timeUnit?: string;
  readonly dateTimeLabelFormats?: { readonly [unit: string]: string };
  readonly periodData?: readonly Period[];
}

export interface ValueAxisOptions extends AxisOptions {
  /**
   * With false, the axis starts exactly at `min`. In the same way, `autoMax` fixes `max`, and
   * `autoTickInterval` fixes `tickInterval`.
   */
  readonly autoMin?: boolean;
  readonly autoMax?: boolean;
  readonly autoTickInterval?: boolean;
  readonly scaleAtZero?: boolean;
  /** The wanted number of ticks. The actual number may differ, so that their values are round. */
  readonly tickAmount?: number;
  /** The free room before and after the data, as a share of their range. */
  readonly minPadding?: number;
  readonly maxPadding?: number;
  readonly allowDecimals?: boolean;
  readonly ceiling?: number;
  readonly reversedStacks?: boolean;
}

/** One level in the path of a member: its host code, alone or with a description. */
export type MemberPathStep = string | { readonly hostCode?: string; readonly description?: string };

export interface CategoryGroup {
  readonly name?: string;
  readonly categories?: readonly (string | CategoryGroup)[];
}

export interface Period {
  readonly first: number;
  readonly last: number;
  readonly period: string;
}

export interface PlotLabelOptions {
  readonly text?: string;
  readonly align?: "left" | "center" | "right";
  readonly verticalAlign?: "top" | "middle" | "bottom";
  readonly x?: number;
  readonly y?: number;
  readonly rotation?: number;
  readonly style?: TextStyle;
  readonly isChartInvertedOnLabelSave?: boolean;
}

interface PlotMarking {
  readonly id?: string;
  readonly color?: string;
  readonly zIndex?: number;
  readonly label?: PlotLabelOptions;
}

export interface PlotLine extends PlotMarking {
  readonly value: number;
  readonly width?: number;
  readonly dashStyle?: string;
  /** Whether this line marks zero. The axis is then not extended to show it. */
  readonly originLine?: boolean;
}

export interface PlotBand extends PlotMarking {
  readonly from: number;
  readonly to: number;
  /** Whether a tap in the band selects the band, not a point that it covers. */
  readonly isTappable?: boolean;
}

export interface DataLabelFilter {
  readonly property: string;
  readonly operator: string;
  readonly value: unknown;
}

export interface DataLabelOptions {
  readonly enabled?: boolean;
  /** Whether the labels of slices contain their names. */
  readonly nameLabelsEnabled?: boolean;
  /** A template such as "{point.description}". */
  readonly format?: string;
  readonly filter?: DataLabelFilter;
  readonly inside?: boolean;
  /** The position of the label in its column, or beside its point. */
  readonly align?: "left" | "center" | "right";
  readonly verticalAlign?: "top" | "middle" | "bottom";
  readonly rotation?: number;
  readonly x?: number;
  readonly y?: number;
  /** Whether the label must stay inside the plot. True by default. */
  readonly crop?: boolean;
  /** With "none", the label may leave the plot. */
  readonly overflow?: string;
  readonly padding?: number;
  readonly allowOverlap?: boolean;
  readonly labelrank?: number;
  readonly backgroundColor?: string;
  readonly borderColor?: string;
  readonly borderWidth?: number;
  readonly color?: string;
  readonly style?: TextStyle;
}

/** Options of pies, doughnuts and funnels. */
interface PartsDefaults {
  /** Where the first slice starts, in degrees clockwise from the top. */
  readonly startAngle?: number;
  /** The diameter of a doughnut's hole, such as "30%" of the pie. */
  readonly innerSize?: string;
  /** The width and height of a funnel's narrow end, in percent of the funnel: "25%". */
  readonly neckWidth?: string;
  readonly neckHeight?: string;
}

interface GaugeDefaults {
  /** The inner radius of a ring, such as "85%" of the outer one. */
  readonly innerRadius?: string;
}

export interface MarkerOptions {
  readonly enabled?: boolean;
  readonly symbol?: string;
  readonly radius?: number;
  readonly fillColor?: string;
  readonly lineColor?: string;
  readonly lineWidth?: number;
}

/** Options that can be set for a single series, or in `plotOptions` for all series of a type. */
export interface SeriesDefaults extends PartsDefaults, GaugeDefaults {
  readonly stacking?: string | null;
  readonly lineWidth?: number;
  readonly lineColor?: string;
  readonly fillColor?: string | GradientColor;
  readonly fillOpacity?: number;
  readonly dashStyle?: string;
  readonly borderWidth?: number;
  readonly borderColor?: string;
  readonly groupPadding?: number;
  readonly pointPadding?: number;
  readonly grouping?: boolean;
  readonly zIndex?: number;
  readonly layoutAlgorithm?: string;
  readonly threshold?: number | null;
  readonly marker?: MarkerOptions;
  readonly dataLabels?: DataLabelOptions | readonly DataLabelOptions[];
}

export interface SeriesOptions extends SeriesDefaults {
  readonly type?: string;
  readonly name?: string;
  readonly seriesId?: string | number;
  readonly yAxis?: number;
  readonly index?: number | null;
  readonly color?: string | GradientColor;
  readonly visible?: boolean;
  readonly data?: readonly PointOptions[];
}

/** A value, a pair `[x, value]`, or a record with more fields. */
export type PointOptions = number | null | readonly (number | null)[] | PointRecord;

export interface PointRecord {
  readonly x?: number | null;
  readonly y?: number | null;
  readonly name?: string;
  readonly color?: string | GradientColor;
  readonly description?: string;
  /** The text that a slice or a gauge shows instead of its value. */
  readonly dataLabelString?: string;
  /** The real value, if `y` was reduced to fit the scale. */
  readonly uncappedY?: number | null;
  readonly forceMinLabel?: boolean;
  readonly isSum?: boolean;
  /** Determines the colour of the point if the chart has a colour axis. */
  readonly colorValue?: number | null;
  /** Where a block starts and ends on both axes. */
  readonly xmin?: number;
  readonly xmax?: number;
  readonly ymin?: number;
  readonly ymax?: number;
  /** Determines the size of a cell in a tree map. */
  readonly value?: number | null;
  readonly id?: string;
  /** The id of the cell that contains this one. */
  readonly parent?: string;
  readonly className?: string;
  /** Whether the slice is pulled out of its pie. */
  readonly sliced?: boolean;
  readonly marker?: MarkerOptions;
  readonly dataLabels?: DataLabelOptions | readonly DataLabelOptions[];
}

/**
 * Coordinates are shares of the coloured shape. Linear gradients can also have `[x1, y1, x2, y2]` in pixels.
 */
export type GradientColor = LinearGradient | RadialGradient;

interface LinearGradient {
  readonly linearGradient:
    | { readonly x1: number; readonly y1: number; readonly x2: number; readonly y2: number }
    | readonly number[];
  readonly radialGradient?: undefined;
  readonly stops: GradientStops;
}

export interface RadialGradient {
  readonly radialGradient: { readonly cx: number; readonly cy: number; readonly r: number };
  readonly linearGradient?: undefined;
  readonly stops: GradientStops;
}

export type GradientStops = readonly (readonly [number, string])[];

export function isPointRecord(point: PointOptions | undefined): point is PointRecord {
  return typeof point === "object" && point !== null && !Array.isArray(point);
}
