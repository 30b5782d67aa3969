import type { Fields } from "./json.ts";

/** The properties of a type of widgets with figures, except for how its chart is drawn. */
interface DataType {
  /** Set if users can add widgets of this type. Clients get the list at the sign-in. */
  readonly listed?: {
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
  readonly forms?: readonly ChartForm[];
  /** The icon in the thumbnails of dashboards. By default, columns. */
  readonly sign?: "ring" | "curve" | "areas";
}

export interface ChartForm {
  readonly name: string;
  readonly display: string;
  /** The widget's properties with this chart type. */
  readonly properties: Fields;
}

function form(name: string, display: string, properties: Fields): ChartForm {
  return { name, display, properties };
}

const MEMBER_FORMS = [
  form("column", "Columns", { chartSeriesType: "column", graphOrientation: "vertical" }),
  form("bar", "Bars", { chartSeriesType: "column", graphOrientation: "horizontal" }),
  form("line", "Lines", { chartSeriesType: "line", graphOrientation: "vertical" }),
];

/** In the order in which clients list them. */
const TYPES = {
  comparative: {
    listed: { widgetType: "comparative", displayName: "Comparative" },
    forms: MEMBER_FORMS,
  },
  multicomparative: {
    listed: { widgetType: "multiComparative", displayName: "Multi-Comparative" },
    forms: MEMBER_FORMS,
  },
  mix: {
    listed: { widgetType: "mix", displayName: "Mix" },
    hasOneMeasure: true,
    forms: [
      form("pie", "Pie", { chartSeriesType: "pie" }),
      form("doughnut", "Doughnut", { chartSeriesType: "doughnut" }),
      form("funnel", "Funnel", { chartSeriesType: "funnel" }),
    ],
    sign: "ring",
  },
  waterfall: {
    listed: { widgetType: "waterfall", displayName: "Waterfall" },
    hasOneMeasure: true,
  },
  crosstab: {
    listed: { widgetType: "crossTab", displayName: "Cross Tab" },
    hasOneMeasure: true,
    forms: [
      form("treemap", "Tree Map", { chartSeriesType: "treemap" }),
      form("stripes", "Stripes", { chartSeriesType: "stripes" }),
      form("column", "Stacked Columns", { chartSeriesType: "column" }),
    ],
    sign: "areas",
  },
  scattergram: {
    listed: { widgetType: "scattergram", displayName: "Scattergram" },
    forms: [
      form("scatter", "Points", { chartSeriesType: "scatter" }),
      form("block", "Blocks", { chartSeriesType: "block" }),
    ],
  },
  trend: {
    listed: { widgetType: "trend", displayName: "Trend" },
    hasNoMembers: true,
    forms: [
      form("area", "Area", { chartSeriesType: "area" }),
      form("line", "Line", { chartSeriesType: "line" }),
      form("column", "Columns", { chartSeriesType: "column" }),
    ],
    isOverTime: true,
    sign: "curve",
  },
  comparativetimeseries: {
    listed: { widgetType: "comparativeTimeSeries", displayName: "Comparative Time Series" },
    hasOneMeasure: true,
    isOverTime: true,
    sign: "curve",
  },
  sharetrend: {
    listed: { widgetType: "shareTrend", displayName: "Share Trend" },
    hasOneMeasure: true,
    forms: [
      form("stacked", "Amounts", { showPercent: false }),
      form("percent", "Shares in percent", { showPercent: true }),
    ],
    isOverTime: true,
    sign: "curve",
  },
  mmtrend: {
    listed: { widgetType: "mmTrend", displayName: "Multi-Measure Trend", isFixed: true },
    hasNoMembers: true,
    isOverTime: true,
    sign: "curve",
  },
  gauge: {
    listed: { widgetType: "gauge", displayName: "Gauge", isFixed: true },
    hasNoExploreMode: true,
    hasNoMembers: true,
    hasOneMeasure: true,
    sign: "ring",
  },
  dimensionexception: {},
  exceptiontimeseries: { hasNoMembers: true, isOverTime: true, sign: "curve" },
  geoWidget: { hasNoExploreMode: true },
} satisfies { readonly [type: string]: DataType };

export type DataTypeName = keyof typeof TYPES;

export const DATA_TYPES: Readonly<Record<DataTypeName, DataType>> = TYPES;

export const DATA_TYPE_NAMES = Object.keys(TYPES) as DataTypeName[];
