import type { Fields } from "./json.ts";

/** The properties of a type of widgets with figures, except for how its chart is drawn. */
interface DataType {
  /** Set if users can add widgets of this type. Clients get the list at the sign-in. */
  readonly addWidgetEntry?: {
    /** The name of the type in this list. In widgets, it has no capital letters. */
    readonly widgetType: string;
    readonly displayName: string;
    /** Users can't create this type in explore mode. */
    readonly isFixed?: boolean;
  };
  /** Widgets of this type can't be opened in explore mode. */
  readonly hasNoExploreMode?: boolean;
  /** Shows a single figure or its development, but never several members. */
  readonly hasNoMembers?: boolean;
  /** The chart has a time axis. */
  readonly isOverTime?: boolean;
  /** Shows only the measure that the user has made visible last. */
  readonly hasOneMeasure?: boolean;
  /** The chart types between which users can choose. The first is the default. */
  readonly chartTypes?: readonly ChartTypeOption[];
  /** The icon in the thumbnails of dashboards. By default, columns. */
  readonly icon?: "ring" | "curve" | "areas";
}

export interface ChartTypeOption {
  readonly name: string;
  readonly display: string;
  /** The widget's properties with this chart type. */
  readonly properties: Fields;
}

function makeChartType(name: string, display: string, properties: Fields): ChartTypeOption {
  return { name, display, properties };
}

const MEMBER_CHART_TYPES = [
  makeChartType("column", "Columns", { chartSeriesType: "column", graphOrientation: "vertical" }),
  makeChartType("bar", "Bars", { chartSeriesType: "column", graphOrientation: "horizontal" }),
  makeChartType("line", "Lines", { chartSeriesType: "line", graphOrientation: "vertical" }),
];

/** In the order in which clients list them. */
const TYPES = {
  comparative: {
    addWidgetEntry: { widgetType: "comparative", displayName: "Comparative" },
    chartTypes: MEMBER_CHART_TYPES,
  },
  multicomparative: {
    addWidgetEntry: { widgetType: "multiComparative", displayName: "Multi-Comparative" },
    chartTypes: MEMBER_CHART_TYPES,
  },
  mix: {
    addWidgetEntry: { widgetType: "mix", displayName: "Mix" },
    hasOneMeasure: true,
    chartTypes: [
      makeChartType("pie", "Pie", { chartSeriesType: "pie" }),
      makeChartType("doughnut", "Doughnut", { chartSeriesType: "doughnut" }),
      makeChartType("funnel", "Funnel", { chartSeriesType: "funnel" }),
    ],
    icon: "ring",
  },
  waterfall: {
    addWidgetEntry: { widgetType: "waterfall", displayName: "Waterfall" },
    hasOneMeasure: true,
  },
  crosstab: {
    addWidgetEntry: { widgetType: "crossTab", displayName: "Cross Tab" },
    hasOneMeasure: true,
    chartTypes: [
      makeChartType("treemap", "Tree Map", { chartSeriesType: "treemap" }),
      makeChartType("stripes", "Stripes", { chartSeriesType: "stripes" }),
      makeChartType("column", "Stacked Columns", { chartSeriesType: "column" }),
    ],
    icon: "areas",
  },
  scattergram: {
    addWidgetEntry: { widgetType: "scattergram", displayName: "Scattergram" },
    chartTypes: [
      makeChartType("scatter", "Points", { chartSeriesType: "scatter" }),
      makeChartType("block", "Blocks", { chartSeriesType: "block" }),
    ],
  },
  trend: {
    addWidgetEntry: { widgetType: "trend", displayName: "Trend" },
    hasNoMembers: true,
    chartTypes: [
      makeChartType("area", "Area", { chartSeriesType: "area" }),
      makeChartType("line", "Line", { chartSeriesType: "line" }),
      makeChartType("column", "Columns", { chartSeriesType: "column" }),
    ],
    isOverTime: true,
    icon: "curve",
  },
  comparativetimeseries: {
    addWidgetEntry: { widgetType: "comparativeTimeSeries", displayName: "Comparative Time Series" },
    hasOneMeasure: true,
    isOverTime: true,
    icon: "curve",
  },
  sharetrend: {
    addWidgetEntry: { widgetType: "shareTrend", displayName: "Share Trend" },
    hasOneMeasure: true,
    chartTypes: [
      makeChartType("stacked", "Amounts", { showPercent: false }),
      makeChartType("percent", "Shares in percent", { showPercent: true }),
    ],
    isOverTime: true,
    icon: "curve",
  },
  mmtrend: {
    addWidgetEntry: { widgetType: "mmTrend", displayName: "Multi-Measure Trend", isFixed: true },
    hasNoMembers: true,
    isOverTime: true,
    icon: "curve",
  },
  gauge: {
    addWidgetEntry: { widgetType: "gauge", displayName: "Gauge", isFixed: true },
    hasNoExploreMode: true,
    hasNoMembers: true,
    hasOneMeasure: true,
    icon: "ring",
  },
  dimensionexception: {},
  exceptiontimeseries: { hasNoMembers: true, isOverTime: true, icon: "curve" },
  geoWidget: { hasNoExploreMode: true },
} satisfies { readonly [type: string]: DataType };

export type DataTypeName = keyof typeof TYPES;

export const DATA_TYPES: Readonly<Record<DataTypeName, DataType>> = TYPES;

export const DATA_TYPE_NAMES = Object.keys(TYPES) as DataTypeName[];
