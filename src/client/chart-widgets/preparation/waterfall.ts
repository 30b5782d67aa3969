import type { WidgetChart } from "../WidgetChart.ts";
import { withSeries } from "./withSeries.ts";

/** The last step is the sum of the others. */
export function prepareWaterfall(chart: WidgetChart): WidgetChart {
  return withSeries(chart, (series, index) => {
    const last = series.data?.at(-1);
    if (index > 0 || !series.data || last === undefined) return series;
    const total =
      typeof last === "object" && last !== null && !Array.isArray(last)
        ? last
        : { y: Number(last) };
    return { ...series, data: [...series.data.slice(0, -1), { ...total, isSum: true }] };
  });
}
