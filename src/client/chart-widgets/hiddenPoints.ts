import type { HiddenPoints } from "../../shared/charts/scene.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** Returns the series that the server has hidden. */
export function getInitiallyHiddenSeries({ series = [] }: WidgetChart): HiddenPoints {
  return new Map(
    series.flatMap(({ visible }, index) => (visible === false ? [[index, "all"] as const] : [])),
  );
}

/** Returns the indexes of all hidden points in a series. */
export function listHiddenPoints(
  { series = [] }: WidgetChart,
  hidden: HiddenPoints,
  seriesIndex: number,
): Set<number> {
  const hiddenInSeries = hidden.get(seriesIndex);
  return new Set(hiddenInSeries === "all" ? series[seriesIndex]?.data?.keys() : hiddenInSeries);
}

/** Hides or shows a series or, with `point`, only this point. */
export function toggleVisibility(
  chart: WidgetChart,
  hidden: HiddenPoints,
  series: number,
  point?: number,
): HiddenPoints {
  const toggled = new Map(hidden);
  if (point === undefined) return toggled.delete(series) ? toggled : toggled.set(series, "all");
  const points = listHiddenPoints(chart, hidden, series);
  if (!points.delete(point)) points.add(point);
  return toggled.set(series, points);
}
