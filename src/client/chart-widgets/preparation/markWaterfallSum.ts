import { toPointRecord } from "../chartMembers.ts";
import type { WidgetChart } from "../WidgetChart.ts";
import { mapSeries } from "./mapSeries.ts";

/** The last column of a waterfall chart is the sum of all others. */
export function markWaterfallSum(chart: WidgetChart): WidgetChart {
  return mapSeries(chart, (series, index) => {
    const last = series.data?.at(-1);
    if (index > 0 || !series.data || last === undefined) return series;
    return {
      ...series,
      data: [...series.data.slice(0, -1), { ...toPointRecord(last), isSum: true }],
    };
  });
}
