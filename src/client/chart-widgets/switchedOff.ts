import type { HiddenPoints } from "../../shared/charts/scene.ts";
import type { WidgetChart } from "./WidgetChart.ts";

/** Returns the series that the server has hidden. */
export function initiallyHiddenSeries({ series = [] }: WidgetChart): HiddenPoints {
  return new Map(
    series.flatMap(({ visible }, index) => (visible === false ? [[index, "all"] as const] : [])),
  );
}

/** Returns the indexes of all hidden points in a series. */
export function hiddenPointsOf(
  { series = [] }: WidgetChart,
  hidden: HiddenPoints,
  index: number,
): Set<number> {
  const off = hidden.get(index);
  return new Set(off === "all" ? series[index]?.data?.keys() : off);
}

/** Hides or shows a series or, with `point`, only this point. */
export function toggleSeries(
  chart: WidgetChart,
  hidden: HiddenPoints,
  series: number,
  point?: number,
): HiddenPoints {
  const toggled = new Map(hidden);
  if (point === undefined) return toggled.delete(series) ? toggled : toggled.set(series, "all");
  const points = hiddenPointsOf(chart, hidden, series);
  if (!points.delete(point)) points.add(point);
  return toggled.set(series, points);
}
