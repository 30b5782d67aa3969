import type { Fields } from "./json.ts";

/** What a type of widget that shows figures means, apart from how its chart is drawn. */
interface DataType {
  /** Among what a dashboard can have, as clients learn at the sign-in. Others are set up elsewhere. */
  readonly listed?: {
    /** As the server writes it there, which is not how it writes it with a widget. */
    readonly widgetType: string;
    readonly displayName: string;
    /** Explore mode cannot make one. */
    readonly isFixed?: boolean;
  };
  /** It cannot be opened in explore mode. */
  readonly hasNoExploreMode?: boolean;
  /** It shows one figure, or one after the other, whatever it is grouped by. */
  readonly hasNoMembers?: boolean;
  /** Its chart goes on from date to date. */
  readonly isOverTime?: boolean;
  /** It has room for one measure, and the one that was shown last wins. */
  readonly hasOneMeasure?: boolean;
  /** The forms that a user can give to its chart. The first is the usual one. */
  readonly forms?: readonly ChartForm[];
  /** Its sign in the picture of a dashboard, if that has no columns. */
  readonly sign?: "ring" | "curve" | "areas";
}

export interface ChartForm {
  readonly name: string;
  readonly display: string;
  /** How such a chart differs from the others of its widget. */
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
