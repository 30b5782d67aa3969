import type { JsonObject } from "../../shared/core/json.ts";

/** In which an answer tells the figures of a widget, each in a form of its own. They are only true together. */
const FIGURES = [
  "chart",
  "grid",
  "swapGrid",
  "expandedGrid",
  "rangeGrid",
  "geoData",
  "customVisualizationHTML",
  "customVisualizationMessage",
  "message",
];

/** Some answers only name a widget, and have nothing to show in it. */
export function hasFigures(answer: JsonObject): boolean {
  return FIGURES.some((name) => answer[name] !== undefined && answer[name] !== null);
}

/** The frame of a widget whose figures are over, which must not pass for the present ones. */
export function withoutFigures<W extends JsonObject>(widget: W): W {
  const over = [...FIGURES, "chartDirty", "gridDirty"];
  const kept = Object.entries(widget).filter(([name]) => !over.includes(name));
  return Object.fromEntries(kept) as W;
}
