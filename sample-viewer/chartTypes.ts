import type { ChartType } from "../sample-server/widgets/charts/chart.ts";

interface PageChart {
  /** What the page calls the view that draws it. Without one, it is drawn as a comparison. */
  readonly view?: string;
  /** The name of its picture in the page's sprite. Without one, it shares that of another chart. */
  readonly icon?: string;
}

/** The charts that the page knows, by types of widgets in small letters. */
export const chartTypes: Readonly<Record<string, PageChart>> = {
  comparative: { view: "compchart", icon: "comparative_icon" },
  comparativetimeseries: { view: "ctschart", icon: "time_series_icon" },
  crosstab: { view: "crosstabchart", icon: "crosstab_icon" },
  dimensionexception: { view: "exceptionchart", icon: "exception_icon" },
  exceptiontimeseries: { view: "exceptionovertimechart", icon: "exception_time_series_icon" },
  gauge: { view: "gaugechart", icon: "gauge_icon" },
  mix: { view: "mixpiechart", icon: "mix_icon" },
  mmtrend: { view: "mmtrendcustom" },
  multicomparative: { icon: "multi_comparative_icon" },
  scattergram: { view: "plotchart", icon: "scatter_icon" },
  sharetrend: { view: "sharetrendchart", icon: "sharetrend_icon" },
  trend: { view: "trendchart", icon: "trend_icon" },
  waterfall: { view: "wfchart", icon: "waterfall_icon" },
} satisfies Readonly<Record<ChartType, PageChart>>;
