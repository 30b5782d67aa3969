import { seriesTypes } from "../../../shared/charts/compose.ts";
import type { WidgetSeries } from "../WidgetChart.ts";

/** What can be drawn, by its name in small letters. Markers become a line later on. */
const known = new Map([...seriesTypes, "marker"].map((type) => [type.toLowerCase(), type]));

/** What comes nearest to all else, by a word in its name. */
const nearest: readonly (readonly [string, WidgetSeries])[] = [
  ["area", { type: "area" }],
  ["column", { type: "column" }],
  ["bar", { type: "column" }],
  ["doughnut", { type: "pie", stacking: "normal" }],
  ["pie", { type: "pie" }],
  ["pyramid", { type: "funnel" }],
  ["bubble", { type: "scatter" }],
];

/** Servers may name types that the engine doesn't have (strict: `nameCurve`): a curved line is a line. */
export function withKnownType(series: WidgetSeries): WidgetSeries {
  if (series.type === undefined) return series;
  const name = series.type.toLowerCase();
  const type = known.get(name);
  if (type) return { ...series, type };
  const [, drawn = { type: "line" }] = nearest.find(([word]) => name.includes(word)) ?? [];
  return { ...series, ...drawn };
}
