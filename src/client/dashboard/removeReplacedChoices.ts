import { isObject } from "../../shared/core/json.ts";
import { couldButtonHaveSetFilter, isStepThatSetFilter } from "../widgets/button/buttonSteps.ts";
import type { Filter } from "../widgets/Filter.ts";
import type { WidgetUpdate } from "../widgets/WidgetHost.ts";
import type { DownLevel, PendingChange } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";

const NO_DATES = { dateSetups: undefined, thisDateRange: undefined, lastDateRange: undefined };
const NO_PRICES = { appliedEquiv: undefined };

/**
 * Call before a change that applies to all widgets, such as new filters. Removes the earlier changes of
 * single widgets that it replaces, because the server would otherwise apply them again. Returns the removals,
 * so that they can be reverted if the server refuses the change.
 */
export function removeReplacedChoices(
  { filters: before, parameters, widgets }: Pick<Dashboard, "filters" | "parameters" | "widgets">,
  { filtersChosenByServer = [], downLevel, filters = before }: WidgetUpdate,
): readonly PendingChange[] {
  // The filters that are added, removed or changed. For a changed filter, this contains its old and its new
  // version.
  const changed = [
    ...filtersChosenByServer,
    ...before.filter((filter) => !filters.includes(filter)),
    ...filters.filter((filter) => !before.includes(filter)),
  ];
  // A button that sets dates also replaces the dates of single widgets. Remove these here, because they
  // contain no time, and the server can't know that they are older.
  const isDateButtonPressed = [downLevel].flat().some((step) => step?.applyButtonDate === true);
  if (changed.length === 0 && !isDateButtonPressed) return [];
  const dates = datesIn(filters);
  // If the user has removed the dates for all widgets, each widget keeps its own.
  const hasDates = dates !== "" && dates !== datesIn(before);
  const hasPrices = pricesIn(filters) !== pricesIn(before);
  const isReplaced = (id: number, step: DownLevel) =>
    step.dateSetup === undefined
      ? changed.some(
          (filter) => isStepThatSetFilter(filter, id, step) || isFilterStep(filter, step),
        )
      : hasDates;
  // A button may have set the filter before the dashboard was saved or shared. The client doesn't know this
  // step, so the server must clear all saved steps of the button.
  const buttonsWithSavedSteps = widgets.filter((widget) =>
    changed.some((filter) => couldButtonHaveSetFilter(widget, filter)),
  );
  const removedParameters = {
    ...((hasDates || isDateButtonPressed) && NO_DATES),
    ...(hasPrices && NO_PRICES),
  };
  return [
    ...buttonsWithSavedSteps.map(({ id }) =>
      parameters.beginChange(id, { parameters: { clearSavedDownlevels: true } }),
    ),
    ...parameters
      .toList()
      .flatMap(({ id }) => [
        parameters.beginChange(id, { parameters: removedParameters }),
        parameters.rewriteSteps(id, (step) => (isReplaced(id, step) ? [] : [step])),
      ]),
  ];
}

function datesIn(filters: readonly Filter[]): string {
  return filters.find(({ isDateFilter }) => isDateFilter)?.valueForAllWidgets ?? "";
}

function pricesIn(filters: readonly Filter[]): string {
  return filters.find(({ isPriceFilter }) => isPriceFilter)?.chosenMembers[0]?.value ?? "";
}

/** Whether this drill step of a widget has set or removed the filter. */
function isFilterStep(filter: Filter, { action, filterItem }: DownLevel): boolean {
  if (!isObject(filterItem)) return false;
  if (action === "applyselections") return filter.matchesFilterItem(filterItem);
  // Ignore the type in the step, because the type of the filter may have changed since.
  const { type } = filter;
  return action === "removefilteritem" && filter.matchesFilterItem({ ...filterItem, type });
}
