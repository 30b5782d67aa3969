import { isObject } from "../../shared/core/json.ts";
import { isSameFilter } from "../interaction/search/purposes.ts";
import { canButtonSet, isSetByButton } from "../widgets/button/buttonSteps.ts";
import type { Filter } from "../widgets/Filter.ts";
import type { WidgetUpdate } from "../widgets/WidgetHost.ts";
import type { DownLevel, PendingChange } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";

const NO_DATES = { dateSetups: undefined, thisDateRange: undefined, lastDateRange: undefined };
const NO_PRICES = { appliedEquiv: undefined };

/**
 * Removes earlier choices that a new choice for the whole dashboard replaces: those for single widgets, and
 * those that buttons, maps and drill paths have made for all widgets. Otherwise, the server would apply them
 * again. Later choices for single widgets count again, even if the server doesn't know which choice was the
 * last one.
 */
export function removeReplacedChoices(
  { filters: before, parameters, widgets }: Pick<Dashboard, "filters" | "parameters" | "widgets">,
  { filtersChosenByServer = [], downLevel, filters = before }: WidgetUpdate,
): readonly PendingChange[] {
  // Each changed filter, both before and after the change.
  const changed = [
    ...filtersChosenByServer,
    ...before.filter((filter) => !filters.includes(filter)),
    ...filters.filter((filter) => !before.includes(filter)),
  ];
  // The user has pressed a button that sets dates. Steps such as this one have a time, but the dates in a
  // widget's parameters don't, so the server can't know that they are older.
  const isPressed = [downLevel].flat().some((step) => step?.applyButtonDate === true);
  if (changed.length === 0 && !isPressed) return [];
  const dates = datesIn(filters);
  // If there are no dates for all widgets, each one keeps its own.
  const hasDates = dates !== "" && dates !== datesIn(before);
  const hasPrices = pricesIn(filters) !== pricesIn(before);
  const isOver = (id: number, step: DownLevel) =>
    step.dateSetup === undefined
      ? changed.some((filter) => isSetByButton(filter, id, step) || hasChangedFilter(filter, step))
      : hasDates;
  // If a button was pressed before the dashboard was saved or shared, only the server knows this step.
  const saved = widgets.filter((widget) => changed.some((filter) => canButtonSet(widget, filter)));
  const values = { ...((hasDates || isPressed) && NO_DATES), ...(hasPrices && NO_PRICES) };
  return [
    ...saved.map(({ id }) =>
      parameters.beginChange(id, { parameters: { clearSavedDownlevels: true } }),
    ),
    ...parameters
      .toList()
      .flatMap(({ id }) => [
        parameters.beginChange(id, { parameters: values }),
        parameters.rewriteSteps(id, (step) => (isOver(id, step) ? [] : [step])),
      ]),
  ];
}

function datesIn(filters: readonly Filter[]): string {
  return filters.find(({ isDateFilter }) => isDateFilter)?.valueForAllWidgets ?? "";
}

function pricesIn(filters: readonly Filter[]): string {
  return filters.find(({ isPriceFilter }) => isPriceFilter)?.chosenMembers[0]?.value ?? "";
}

/** Whether this step of a widget has set or removed the same filter. */
function hasChangedFilter(filter: Filter, { action, filterItem }: DownLevel): boolean {
  if (!isObject(filterItem)) return false;
  if (action === "applyselections") return isSameFilter(filter, filterItem);
  // A filter that was removed may have another type when it is set again.
  const { type } = filter;
  return action === "removefilteritem" && isSameFilter(filter, { ...filterItem, type });
}
