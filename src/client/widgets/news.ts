import { compareStructural } from "mobx";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { Widget } from "./Widget.ts";
import { typeOf } from "./widgetTypes.ts";

/** What an answer contains about a widget. */
export type News =
  /** Everything that the widget shows, which may be nothing. */
  | "figures"
  /** More rows of its grid, and nothing about the others. */
  | "rows"
  /** The current figures are no longer valid. */
  | "outdated"
  /** The title, and perhaps other things around the figures. */
  | "name";

const FIGURES = ["chart", "grid", "swapGrid", "geoData", "customVisualizationHTML"];

/** The fields that hold the content of a widget, each in another format. */
const FORMS = [...FIGURES, "customVisualizationMessage", "message"];

/** Fields that are only valid together with the content. */
const BESIDE = ["expandedGrid", "rangeGrid", "chartDirty", "gridDirty"];

/** All knowledge about how servers describe widgets is here. */
export function newsIn(
  answer: JsonObject,
  { kind, properties }: Pick<Widget, "kind" | "properties">,
  { keepExpansions }: MergeOptions = {},
): News {
  const { chartDirty, gridDirty, isLoaded } = answer;
  const mode = toObject(answer.properties).mode ?? properties?.mode;
  const isDirty = (mode === "grid" ? gridDirty : chartDirty) === true;
  if (keepExpansions) return "rows";
  if (FORMS.some((form) => isTold(answer, form))) return "figures";
  if (isLoaded === false || isDirty) return "outdated";
  return isLoaded === true || typeOf({ kind }).isSelfContained ? "figures" : "name";
}

/** Whether an answer contains this field. */
export function isTold(answer: JsonObject, form: string): boolean {
  // A `swapGrid` without records has only settings.
  const given = form === "swapGrid" ? toObject(answer.swapGrid).records : answer[form];
  const isEmpty = form === "message" && given === "";
  return given !== undefined && given !== null && !isEmpty;
}

/** Whether the widget has figures, not just a message that explains why there are none. */
export function hasFigures(widget: JsonObject): boolean {
  return FIGURES.some((form) => isTold(widget, form));
}

/** Removes outdated figures from a widget and keeps the rest. */
export function withoutFigures<W extends JsonObject>(widget: W): W {
  const over = [...FORMS, ...BESIDE];
  const kept = Object.entries(widget).filter(([name]) => !over.includes(name));
  return Object.fromEntries(kept) as W;
}

/** Whether the dates of the figures have changed, as far as both are known. */
export function hasOtherDates(before: unknown, tooltipData: unknown): boolean {
  const [known, told] = [before, tooltipData].map((each) => toObject(each).dateRanges);
  return Array.isArray(known) && Array.isArray(told) && !compareStructural(known, told);
}
