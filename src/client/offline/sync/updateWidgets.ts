import { type JsonObject, toObject, withoutNulls } from "../../../shared/core/json.ts";
import type { WidgetAnswer } from "../../dashboard/DashboardResponse.ts";
import { isFilterSentAsWidget } from "../../filters/readFilters.ts";
import { classifyAnswer, withoutFigures } from "../../widgets/classifyAnswer.ts";
import { applyAnswer, createWidget } from "../../widgets/mergeAnswer.ts";
import { Widget } from "../../widgets/Widget.ts";
import type { WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { toStoredWidget } from "../copies/DashboardCopy.ts";

/**
 * Updates the widgets of a stored dashboard with two answers. One contains each widget as a chart, the other
 * one as a grid, or the other way round. A widget only changes if both answers contain new figures for it.
 */
export function updateWidgets(
  stored: readonly WidgetAnswer[],
  currentModes: readonly WidgetAnswer[],
  otherModes: readonly WidgetAnswer[],
  parameters: WidgetParameters,
): readonly WidgetAnswer[] {
  const others = indexById(otherModes);
  const answers = new Map(
    [...indexById(currentModes)].flatMap(([id, answer]) => {
      const other = others.get(id);
      const isComplete = other && hasNewFigures(answer) && hasNewFigures(other);
      return isComplete ? [[id, mergeAnswers(answer, other)] as const] : [];
    }),
  );
  const known = indexById(stored);
  const added = [...answers].filter(([id]) => !known.has(id));
  const filters = [currentModes, stored].map((widgets) => widgets.filter(isFilterSentAsWidget));
  return [
    ...[...known].map(([id, widget]) => {
      const answer = answers.get(id);
      return answer ? updateWidget(widget, answer, parameters) : widget;
    }),
    ...added.map(([, answer]) => toStoredWidget(createWidget(answer, parameters))),
    ...(filters.find(({ length }) => length > 0) ?? []),
  ];
}

/**
 * Returns the widgets by their id. Leaves out filters, which some servers send among the widgets (strict:
 * `putFiltersAmongWidgets`).
 */
function indexById(widgets: readonly WidgetAnswer[]): ReadonlyMap<number, WidgetAnswer> {
  const others = widgets.filter((widget) => !isFilterSentAsWidget(widget));
  return new Map(others.map((widget) => [widget.id, widget]));
}

/**
 * Combines the answers that contain a widget as a chart and as a grid. If both contain a field, the value of
 * the first answer counts.
 */
function mergeAnswers(answer: JsonObject, other: JsonObject): JsonObject {
  const [context, more] = [toObject(answer.context), toObject(other.context)];
  return {
    ...other,
    ...withoutNulls(answer),
    message: answer.message,
    context: { ...context, ...withoutNulls(more), ...withoutNulls(context) },
    isLoaded: true,
  };
}

function hasNewFigures(answer: WidgetAnswer): boolean {
  return classifyAnswer(answer, new Widget(answer)) === "figures";
}

function updateWidget(
  widget: JsonObject,
  answer: JsonObject,
  parameters: WidgetParameters,
): WidgetAnswer {
  const before = createWidget(withoutFigures(widget), parameters);
  return toStoredWidget(applyAnswer(before, answer, parameters));
}
