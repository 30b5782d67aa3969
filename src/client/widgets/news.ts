import { compareStructural } from "mobx";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { Widget } from "./Widget.ts";
import { typeOf } from "./widgetTypes.ts";

/** What an answer brings for a widget. */
export type News =
  /** All that there is to show, which may be nothing. */
  | "figures"
  /** More rows of its grid, which say nothing of all others. */
  | "rows"
  /** Word that what it shows is true no more. */
  | "outdated"
  /** Its name, and perhaps what stands around the figures. */
  | "name";

const FIGURES = ["chart", "grid", "swapGrid", "geoData", "customVisualizationHTML"];

/** In which an answer tells what a widget is to show, each in a form of its own. */
const FORMS = [...FIGURES, "customVisualizationMessage", "message"];

/** What is only true together with them. */
const BESIDE = ["expandedGrid", "rangeGrid", "chartDirty", "gridDirty"];

/** Knows all ways in which servers speak of widgets. */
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

/** Whether an answer says something in this form. */
export function isTold(answer: JsonObject, form: string): boolean {
  // Without rows, a grid only says how they would stand.
  const given = form === "swapGrid" ? toObject(answer.swapGrid).records : answer[form];
  const isEmpty = form === "message" && given === "";
  return given !== undefined && given !== null && !isEmpty;
}

/** Whether there is more to see than a reason why there is nothing. */
export function hasFigures(widget: JsonObject): boolean {
  return FIGURES.some((form) => isTold(widget, form));
}

/** The frame of a widget whose figures are over, which must not pass for the present ones. */
export function withoutFigures<W extends JsonObject>(widget: W): W {
  const over = [...FORMS, ...BESIDE];
  const kept = Object.entries(widget).filter(([name]) => !over.includes(name));
  return Object.fromEntries(kept) as W;
}

/** Whether the dates of its figures are no more those of before, as far as both are told. */
export function hasOtherDates(before: unknown, tooltipData: unknown): boolean {
  const [known, told] = [before, tooltipData].map((each) => toObject(each).dateRanges);
  return Array.isArray(known) && Array.isArray(told) && !compareStructural(known, told);
}
