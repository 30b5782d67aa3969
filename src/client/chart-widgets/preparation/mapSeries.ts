import type { WidgetChart, WidgetSeries } from "../WidgetChart.ts";

export function mapSeries(
  chart: WidgetChart,
  change: (series: WidgetSeries, index: number) => WidgetSeries,
): WidgetChart {
  return { ...chart, series: (chart.series ?? []).map(change) };
}

/**
 * Returns how a series is stacked. If the series doesn't say it, the defaults for its type or for all series
 * apply.
 */
export function getStacking(
  { stacking, type = "" }: WidgetSeries,
  { plotOptions }: WidgetChart,
): WidgetSeries["stacking"] {
  return stacking ?? plotOptions?.[type]?.stacking ?? plotOptions?.series?.stacking;
}
