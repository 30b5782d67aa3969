/** All options that the chart engine reads. Each of them may be missing. */
export interface ChartOptions {
  readonly chart?: GeneralOptions;
  readonly title?: TitleOptions;
  readonly colors?: readonly string[];
  readonly plotOptions?: { readonly [type: string]: SeriesDefaults };
  readonly series?: readonly SeriesOptions[];
  readonly xAxis?: readonly MainAxisOptions[];
  readonly yAxis?: readonly ValueAxisOptions[];
  readonly colorAxis?: ColorAxisOptions;
  readonly legend?: LegendOptions;
  /** The ratio of width to height for each form of gauge, such as `{ semicircle: 2 }`. */
  readonly aspectRatioMap?: { readonly [form: string]: number };
}

/**
 * With a colour axis, the `colorValue` of a point determines its colour. A colour bar below the chart shows
 * the scale.
 */
export interface ColorAxisOptions {
  /** Colours at positions from 0 to 1: `[[0, "red"], [1, "green"]]`. */
  readonly stops?: GradientStops;
  readonly min?: number | null;
  readonly max?: number | null;
  readonly tickPositions?: readonly number[];
  readonly title?: TitleOptions;
  readonly labels?: { readonly format?: string };
}

export interface LegendOptions {
  /** Whether the colour bar is shown. True by default. */
  readonly enabled?: boolean;
}

export interface GeneralOptions {
  readonly type?: string;
  readonly inverted?: boolean;
  readonly backgroundColor?: string;
  readonly plotBackgroundColor?: string;
  readonly style?: TextStyle;
  /**
   * `[top, right, bottom, left]`, in pixels. The fields for one side, such as `spacingTop`, have priority.
   */
  readonly spacing?: readonly number[];
  readonly spacingTop?: number;
  readonly spacingRight?: number;
  readonly spacingBottom?: number;
  readonly spacingLeft?: number;
  readonly marginTop?: number;
  readonly marginRight?: number;
  readonly marginBottom?: number;
  readonly marginLeft?: number;
  /** "x": a drag selects a range of the main axis. "xy": a drag selects a box. */
  readonly zoomType?: string;
  /** Whether a drag scrolls the members. True by default. */
  readonly panning?: boolean;
  /** With "semi-circle", a gauge is half a circle. By default, it is a full circle. */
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
   * The distance in pixels from the axis down to the baseline of its labels. On a vertical axis, each label
   * is this far below its tick.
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

/** The main axis shows members, dates or numbers. In an inverted chart, it is vertical. */
export interface MainAxisOptions extends AxisOptions {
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
  /** With a scrollbar, the axis shows only as many members as fit. The user can scroll to the others. */
  readonly scrollbar?: { readonly enabled?: boolean };
  /** The largest share of the chart's width that labels can take, from 0 to 1. */
  readonly forceAxisLabelWidthCapPercentage?: number;
  readonly timeUnit?: string;
  readonly dateTimeLabelFormats?: { readonly [unit: string]: string };
  readonly periodData?: readonly Period[];
}

export interface ValueAxisOptions extends AxisOptions {
  /**
   * With false, the axis starts exactly at `min`. In the same way, `autoMax: false` fixes `max`, and
   * `autoTickInterval: false` fixes `tickInterval`.
   */
  readonly autoMin?: boolean;
  readonly autoMax?: boolean;
  readonly autoTickInterval?: boolean;
  readonly scaleAtZero?: boolean;
  /** The wanted number of ticks. The actual number may differ, so that their values are round. */
  readonly tickAmount?: number;
  /** The empty space before the data, as a share of their range: 0.05 adds 5 %. */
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
  /** Whether this line marks zero. The axis is not extended to show such a line. */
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

interface PieAndFunnelDefaults {
  /** Where the first slice starts, in degrees clockwise from the top. */
  readonly startAngle?: number;
  /** The diameter of the hole in a doughnut, in percent of the pie: "30%". */
  readonly innerSize?: string;
  /** The width and height of a funnel's narrow end, in percent of the funnel: "25%". */
  readonly neckWidth?: string;
  readonly neckHeight?: string;
}

interface GaugeDefaults {
  /** The inner radius of a ring, in percent of the outer one: "85%". */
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

/** Options of a single series. In `plotOptions`, they apply to all series of a type. */
export interface SeriesDefaults extends PieAndFunnelDefaults, GaugeDefaults {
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
  /** The start and end of a block on both axes. */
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
 * The coordinates of a gradient are shares of the coloured shape, from 0 to 1. A linear gradient can also
 * have coordinates in pixels: `[x1, y1, x2, y2]`.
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
