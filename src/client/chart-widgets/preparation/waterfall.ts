import { recordOf } from "../memberInfo.ts";
import type { WidgetChart } from "../WidgetChart.ts";
import { withSeries } from "./withSeries.ts";

/** Marks the last step as the sum of all others. */
export function prepareWaterfall(chart: WidgetChart): WidgetChart {
  return withSeries(chart, (series, index) => {
    const last = series.data?.at(-1);
    if (index > 0 || !series.data || last === undefined) return series;
    return { ...series, data: [...series.data.slice(0, -1), { ...recordOf(last), isSum: true }] };
  });
}
