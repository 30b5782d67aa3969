import type { ChartWidgetType } from "../sample-server/widgets/charts/chart.ts";

interface PageChart {
  /** The name of the page's chart view, such as "trendchart". The default is "compchart". */
  readonly view?: string;
  /** The name of the type's icon. Types without a name share the icon of another type. */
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
} satisfies Readonly<Record<ChartWidgetType, PageChart>>;
