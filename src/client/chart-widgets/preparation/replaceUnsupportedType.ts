import { seriesTypes } from "../../../shared/charts/composeChart.ts";
import type { WidgetSeries } from "../WidgetChart.ts";

/**
 * The types of series that can be drawn, by their name in lower case. `createChartOptions` replaces "marker"
 * later.
 */
const SUPPORTED_TYPES = new Map(
  [...seriesTypes, "marker"].map((type) => [type.toLowerCase(), type]),
);

/**
 * The replacements for types of series that the chart engine doesn't have, by a word that the type contains.
 */
const REPLACEMENTS: readonly (readonly [string, WidgetSeries])[] = [
  ["area", { type: "area" }],
  ["column", { type: "column" }],
  ["bar", { type: "column" }],
  ["doughnut", { type: "pie", stacking: "normal" }],
  ["pie", { type: "pie" }],
  ["pyramid", { type: "funnel" }],
  ["bubble", { type: "scatter" }],
];

/**
 * Replaces a type that the chart engine doesn't have with the most similar one. For example, servers may send
 * "spline" for a curved line (strict: `replaceLineBySpline`).
 */
export function replaceUnsupportedType(series: WidgetSeries): WidgetSeries {
  if (series.type === undefined) return series;
  const name = series.type.toLowerCase();
  const type = SUPPORTED_TYPES.get(name);
  if (type) return { ...series, type };
  const [, drawn = { type: "line" }] = REPLACEMENTS.find(([word]) => name.includes(word)) ?? [];
  return { ...series, ...drawn };
}
