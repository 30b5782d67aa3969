import { compareStructural } from "mobx";
import { type JsonObject, toObject } from "../../shared/core/json.ts";
import type { MergeOptions } from "./mergeAnswer.ts";
import type { Widget } from "./Widget.ts";
import { widgetTypeOf } from "./widgetTypes.ts";

/** What an answer contains about a widget. */
export type AnswerContent =
  /** The complete content of the widget, which may be empty. */
  | "figures"
  /** More rows for the widget's grid, which also keeps its old rows. */
  | "rows"
  /** The current figures are no longer valid. */
  | "outdated"
  /** Nothing about the figures, for example only the widget's title. */
  | "name";

const FIGURE_FIELDS = ["chart", "grid", "swapGrid", "geoData", "customVisualizationHTML"];

/** The fields that hold the content of a widget, each in another format. */
const CONTENT_FIELDS = [...FIGURE_FIELDS, "customVisualizationMessage", "message"];

/** Fields that are only valid together with one of the `CONTENT_FIELDS`. */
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
  return isLoaded === true || widgetTypeOf({ kind }).showsNoFigures ? "figures" : "name";
}

/** Whether the field has a value. Null and an empty message don't count. */
export function hasField(answer: JsonObject, field: string): boolean {
  // A `swapGrid` without records has no rows, only settings.
  const value = field === "swapGrid" ? toObject(answer.swapGrid).records : answer[field];
  const isEmpty = field === "message" && value === "";
  return value !== undefined && value !== null && !isEmpty;
}

/** Whether the widget has figures, and not only a message that explains why there are none. */
export function hasFigures(widget: JsonObject): boolean {
  return FIGURE_FIELDS.some((form) => hasField(widget, form));
}

/** Returns the widget without its figures and messages. Its title and settings stay. */
export function withoutFigures<W extends JsonObject>(widget: W): W {
  const removedNames = [...CONTENT_FIELDS, ...DEPENDENT_FIELDS];
  const otherFields = Object.entries(widget).filter(([name]) => !removedNames.includes(name));
  return Object.fromEntries(otherFields) as W;
}

/** Whether the figures are about other dates than before. False if the old or the new dates are unknown. */
export function haveDatesChanged(oldTooltipData: unknown, newTooltipData: unknown): boolean {
  const [oldRanges, newRanges] = [oldTooltipData, newTooltipData].map(
    (each) => toObject(each).dateRanges,
  );
  return (
    Array.isArray(oldRanges) && Array.isArray(newRanges) && !compareStructural(oldRanges, newRanges)
  );
}
