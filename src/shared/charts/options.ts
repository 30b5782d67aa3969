/**
 * The option tree that describes a chart. Only what the engine reads is named here; a tree may
 * carry more, and every field may be missing.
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
  /** Width by height of a gauge, by its form. */
  readonly aspectRatioMap?: { readonly [form: string]: number };
}

/** Gives points a colour by a value of theirs, and explains it below the chart. */
export interface ColorAxisOptions {
  /** Places from 0 to 1 with their colours. */
  readonly stops?: GradientStops;
  readonly min?: number | null;
  readonly max?: number | null;
  readonly tickPositions?: readonly number[];
  readonly title?: TitleOptions;
  readonly labels?: { readonly format?: string };
}

export interface LegendOptions {
  /** False: the colour axis is not explained. */
  readonly enabled?: boolean;
}

export interface FrameOptions {
  readonly type?: string;
  readonly inverted?: boolean;
  readonly backgroundColor?: string;
  readonly plotBackgroundColor?: string;
  readonly style?: TextStyle;
  /** Top, right, bottom, left. The single sides win over it. */
  readonly spacing?: readonly number[];
  readonly spacingTop?: number;
  readonly spacingRight?: number;
  readonly spacingBottom?: number;
  readonly spacingLeft?: number;
  readonly marginTop?: number;
  readonly marginRight?: number;
  readonly marginBottom?: number;
  readonly marginLeft?: number;
  /** "x": a drag along the x axis selects a range, "xy": a drag across the plot selects a box. */
  readonly zoomType?: string;
  /** A drag moves the member window. */
  readonly panning?: boolean;
  /** "semi-circle": a gauge is half a circle, not a whole one. */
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
  /** Degrees, for labels that run along the axis from left to right. */
  readonly rotation?: number;
  /** Pixels from the axis, or beside an upright one from the tick, down to the labels' baseline. */
  readonly y?: number;
  readonly style?: TextStyle;
}

export interface AxisOptions {
  /** "partial": only the axis' plot lines and bands are drawn. */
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

/** The axis that members, dates or plain numbers run along; vertical in an inverted chart. */
export interface MemberAxisOptions extends AxisOptions {
  readonly type?: string;
  readonly categories?: readonly string[];
  readonly groupedCategories?: CategoryGroup;
  readonly selectedMember?: {
    readonly index?: number;
    readonly encodedHostCode?: string;
    readonly name?: string;
  };
  /** Places of the members that stand out beside the selected one. */
  readonly pinnedMembers?: readonly number[];
  readonly selectedPath?: readonly MemberPathStep[];
  readonly categoryEncodedHostCodes?: readonly (string | null)[];
  readonly categoryMemberPaths?: readonly (readonly MemberPathStep[])[];
  /** With one, the axis shows a window of as many members as fit. */
  readonly scrollbar?: { readonly enabled?: boolean };
  /** The labels' largest share of the chart's width. */
  readonly forceAxisLabelWidthCapPercentage?: number;
  readonly timeUnit?: string;
  readonly dateTimeLabelFormats?: { readonly [unit: string]: string };
  readonly periodData?: readonly Period[];
}

export interface ValueAxisOptions extends AxisOptions {
  /** `false` fixes the axis at `min`, at `max`, or its ticks at `tickInterval`. */
  readonly autoMin?: boolean;
  readonly autoMax?: boolean;
  readonly autoTickInterval?: boolean;
  readonly scaleAtZero?: boolean;
  /** How many ticks to show, where round values allow. */
  readonly tickAmount?: number;
  /** Shares of the data's range to leave free beyond them. */
  readonly minPadding?: number;
  readonly maxPadding?: number;
  readonly allowDecimals?: boolean;
  readonly ceiling?: number;
  readonly reversedStacks?: boolean;
}

/** A step of a member path: a host code alone, or with its description. */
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
  /** The line that marks zero: it never widens the axis. */
  readonly originLine?: boolean;
}

export interface PlotBand extends PlotMarking {
  readonly from: number;
  readonly to: number;
  /** A tap inside means the band, not a point that it covers. */
  readonly isTappable?: boolean;
}

export interface DataLabelFilter {
  readonly property: string;
  readonly operator: string;
  readonly value: unknown;
}

export interface DataLabelOptions {
  readonly enabled?: boolean;
  /** Slices are labelled with their names. */
  readonly nameLabelsEnabled?: boolean;
  /** A template such as "{point.description}". */
  readonly format?: string;
  readonly filter?: DataLabelFilter;
  readonly inside?: boolean;
  /** Where the label stands in its column, or beside its point. */
  readonly align?: "left" | "center" | "right";
  readonly verticalAlign?: "top" | "middle" | "bottom";
  readonly rotation?: number;
  readonly x?: number;
  readonly y?: number;
  /** Whether a label may not reach out of the plot. */
  readonly crop?: boolean;
  /** "none": a label stays where it belongs, even beyond the plot. */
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

/** What only the parts of a whole have: pies, doughnuts and funnels. */
interface PartsDefaults {
  /** Degrees from the top at which the first slice begins. */
  readonly startAngle?: number;
  /** Diameter of a doughnut's hole: "30%" of the pie. */
  readonly innerSize?: string;
  /** A funnel's narrow end, in shares of the whole such as "25%". */
  readonly neckWidth?: string;
  readonly neckHeight?: string;
}

/** What only gauges have. */
interface GaugeDefaults {
  /** Inner radius of a ring: "85%" of the outer one. */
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

/** What a series may take from the chart's defaults for its type. */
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

/** A value, an [x, value] pair, or a record with both and whatever else belongs to the point. */
export type PointOptions = number | null | readonly (number | null)[] | PointRecord;

export interface PointRecord {
  readonly x?: number | null;
  readonly y?: number | null;
  readonly name?: string;
  readonly color?: string | GradientColor;
  readonly description?: string;
  /** The text at a slice, or the value that a gauge shows in words. */
  readonly dataLabelString?: string;
  /** The value itself, where `y` was cut to fit a scale. */
  readonly uncappedY?: number | null;
  readonly forceMinLabel?: boolean;
  readonly isSum?: boolean;
  /** What the chart's colour axis colours the point by. */
  readonly colorValue?: number | null;
  /** The ends of a block along both axes. */
  readonly xmin?: number;
  readonly xmax?: number;
  readonly ymin?: number;
  readonly ymax?: number;
  /** The size of a tree map's cell. */
  readonly value?: number | null;
  readonly id?: string;
  /** The cell that it lies in, by its id. */
  readonly parent?: string;
  readonly className?: string;
  /** A slice that is pulled out of its pie. */
  readonly sliced?: boolean;
  readonly marker?: MarkerOptions;
  readonly dataLabels?: DataLabelOptions | readonly DataLabelOptions[];
}

/** With coordinates as shares of the shape, or for a linear one as [x1, y1, x2, y2] in pixels. */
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
