import { isObject } from "../../../shared/core/json.ts";
import type { Filter } from "../Filter.ts";
import { keyDimensionIdOf } from "../keyDimension.ts";
import type { Widget } from "../Widget.ts";
import type { DownLevel, WidgetParameters } from "../WidgetParameters.ts";

/*
 * The filters or dates that a button applies to the whole dashboard are stored as drill steps of the button
 * itself. They apply as long as these steps exist. The server repeats the steps, so their names and formats
 * are fixed.
 */

/**
 * Returns the drill step for a tap: it applies the button's filters or dates, or removes them if they are
 * applied. Undefined for a button that opens something.
 */
export function createTapStep({ properties = {} }: Widget): DownLevel | undefined {
  const isPressedAfterTap = properties.filtersAreApplied !== true;
  if (properties.actionType === "dateRange") return { applyButtonDate: isPressedAfterTap };
  if (properties.actionType === "filter") return { applyButtonFilters: isPressedAfterTap };
  return undefined;
}

/**
 * Updates the drill steps of a button after an answer that says whether its filters are applied. `sentSteps`
 * are the steps in the request. The answer says nothing about later ones.
 */
export function syncButtonSteps(
  widget: Widget,
  sentSteps: readonly DownLevel[],
  parameters: WidgetParameters,
): void {
  const { kind, id, properties = {} } = widget;
  if (kind !== "button" || properties.actionType !== "filter") return;
  const lastStep = sentSteps.at(-1);
  if (properties.filtersAreApplied === true) {
    const isNew = lastStep?.applyButtonFilters === true && lastStep.appliedFiltersMap === undefined;
    const appliedFiltersMap = toFilterKeyMap(properties.appliedFilters);
    if (!isNew || !appliedFiltersMap) return;
    const stepWithKeys = { ...lastStep, appliedFiltersMap };
    parameters.rewriteSteps(id, (step) => [step === lastStep ? stepWithKeys : step]).commit();
    return;
  }
  if (!lastStep) {
    const isUntouched = !parameters.getWidgetParameter(id, "downLevels")?.length;
    if (isUntouched) parameters.addDrillStep(id, { applyButtonFilters: false });
    return;
  }
  const releasingStep = { ...lastStep, applyButtonFilters: false, appliedFiltersMap: undefined };
  parameters
    .rewriteSteps(id, (step) => {
      if (step === lastStep) return [releasingStep];
      return sentSteps.includes(step) ? [] : [step];
    })
    .commit();
}

/** Returns an object whose keys are the keys and dimensions of the filters, such as `{ "1 3": true }`. */
function toFilterKeyMap(filters: unknown): DownLevel | undefined {
  if (!Array.isArray(filters)) return undefined;
  return Object.fromEntries(
    filters.filter(isObject).map((filter) => [keyDimensionIdOf(filter), true]),
  );
}

/**
 * Whether this button may have set the filter. Also true for a button that has not loaded, because it may be
 * pressed.
 */
export function couldButtonHaveSetFilter(
  { id, kind, properties = {} }: Widget,
  filter: Filter,
): boolean {
  if (kind !== "button" || properties.filtersAreApplied === false) return false;
  if (filter.isDateFilter) return properties.actionType === "dateRange";
  const keys = toFilterKeyMap(properties.appliedFilters);
  return filter.widgetId === id || keys?.[filter.keyDimensionId] === true;
}

/**
 * Whether this drill step is a tap on a button that has set the filter. `filter.widgetId` only names the last
 * button that has set it, so use the keys in the step if there are any.
 */
export function isStepThatSetFilter(filter: Filter, buttonId: number, step: DownLevel): boolean {
  if (filter.isDateFilter) return step.applyButtonDate === true;
  const { applyButtonFilters, appliedFiltersMap: keys } = step;
  if (applyButtonFilters !== true) return false;
  return isObject(keys) ? keys[filter.keyDimensionId] === true : filter.widgetId === buttonId;
}
