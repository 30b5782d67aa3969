import type { WidgetChart, WidgetSeries } from "../WidgetChart.ts";

/** The chart with each of its series changed. */
export function withSeries(
  chart: WidgetChart,
  change: (series: WidgetSeries, index: number) => WidgetSeries,
): WidgetChart {
  return { ...chart, series: (chart.series ?? []).map(change) };
}

/** How a series is stacked, which the chart may say of all series, or of those of its type. */
export function stackingOf(
  { stacking, type = "" }: WidgetSeries,
  { plotOptions }: WidgetChart,
): WidgetSeries["stacking"] {
  return stacking ?? plotOptions?.[type]?.stacking ?? plotOptions?.series?.stacking;
}
