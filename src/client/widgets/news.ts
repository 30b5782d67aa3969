import { compareStructural } from "mobx";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { Widget } from "./Widget.ts";
import { widgetTypeOf } from "./widgetTypes.ts";

/** What an answer contains about a widget. */
export type AnswerContent =
  /** Everything that the widget shows now, even if this is nothing. */
  | "figures"
  /** More rows for the widget's grid. The rows that it already has stay. */
  | "rows"
  /** The current figures are no longer valid. */
  | "outdated"
  /** Neither figures nor a word about them. For example, only the title. */
  | "name";

const FIGURE_FIELDS = ["chart", "grid", "swapGrid", "geoData", "customVisualizationHTML"];

/** The fields that hold the content of a widget, each in another format. */
const CONTENT_FIELDS = [...FIGURE_FIELDS, "customVisualizationMessage", "message"];

/** Fields that are only valid together with the content. */
const DEPENDENT_FIELDS = ["expandedGrid", "rangeGrid", "chartDirty", "gridDirty"];

/** Returns what an answer contains about a widget. Servers express this in several ways. */
export function classifyAnswer(
  answer: JsonObject,
  { kind, properties }: Pick<Widget, "kind" | "properties">,
  { keepExpansions }: MergeOptions = {},
): AnswerContent {
  const { chartDirty, gridDirty, isLoaded } = answer;
  const mode = toObject(answer.properties).mode ?? properties?.mode;
  const isDirty = (mode === "grid" ? gridDirty : chartDirty) === true;
  if (keepExpansions) return "rows";
  if (CONTENT_FIELDS.some((form) => hasField(answer, form))) return "figures";
  if (isLoaded === false || isDirty) return "outdated";
  return isLoaded === true || widgetTypeOf({ kind }).isSelfContained ? "figures" : "name";
}

/** Whether the field has a value. Null and an empty message don't count. */
export function hasField(answer: JsonObject, form: string): boolean {
  // A `swapGrid` without records only contains settings.
  const given = form === "swapGrid" ? toObject(answer.swapGrid).records : answer[form];
  const isEmpty = form === "message" && given === "";
  return given !== undefined && given !== null && !isEmpty;
}

/** Whether the widget has figures, and not only a message that explains why there are none. */
export function hasFigures(widget: JsonObject): boolean {
  return FIGURE_FIELDS.some((form) => hasField(widget, form));
}

/** Returns the other fields of the widget, such as its title and settings. */
export function withoutFigures<W extends JsonObject>(widget: W): W {
  const over = [...CONTENT_FIELDS, ...DEPENDENT_FIELDS];
  const kept = Object.entries(widget).filter(([name]) => !over.includes(name));
  return Object.fromEntries(kept) as W;
}

/** Whether the figures are about other dates than before. False if one of the two has no dates. */
export function haveDatesChanged(before: unknown, tooltipData: unknown): boolean {
  const [known, told] = [before, tooltipData].map((each) => toObject(each).dateRanges);
  return Array.isArray(known) && Array.isArray(told) && !compareStructural(known, told);
}
