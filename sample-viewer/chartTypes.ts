import type { ChartType } from "../sample-server/widgets/charts/chart.ts";

interface PageChart {
  /** The name of the chart view in the page. By default, that of comparative charts. */
  readonly view?: string;
  /** The name of the icon in the page's sprite. If missing, the type shares the icon of another one. */
  readonly icon?: string;
}

/** The charts that the page can draw, by the type of the widget in lower case. */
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
