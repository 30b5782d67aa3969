import type { WidgetChart, WidgetSeries } from "../WidgetChart.ts";

/** The chart with each of its series changed. */
export function withSeries(
  chart: WidgetChart,
  change: (series: WidgetSeries, index: number) => WidgetSeries,
): WidgetChart {
  return { ...chart, series: (chart.series ?? []).map(change) };
}
