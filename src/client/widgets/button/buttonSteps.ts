import { isObject } from "../../../shared/core/json.ts";
import type { Filter } from "../Filter.ts";
import { keyDimensionIdOf } from "../keyDimension.ts";
import type { Widget } from "../Widget.ts";
import type { DownLevel, WidgetParameters } from "../WidgetParameters.ts";

/*
 * What a button sets for the whole dashboard is stored in the steps of its own widget, and applies as long as
 * these exist. Servers replay the steps, so their names and formats are fixed.
 */

/** Returns the step that applies what the button sets, or ends it. */
export function toggleStepOf({ properties = {} }: Widget): DownLevel | undefined {
  const isPressed = properties.filtersAreApplied !== true;
  if (properties.actionType === "dateRange") return { applyButtonDate: isPressed };
  if (properties.actionType === "filter") return { applyButtonFilters: isPressed };
  return undefined;
}

/**
 * Takes over from an answer whether a button's filters are applied. `told` are the steps that the request
 * sent. The answer says nothing about later ones.
 */
export function syncButtonSteps(
  widget: Widget,
  told: readonly DownLevel[],
  parameters: WidgetParameters,
): void {
  const { kind, id, properties = {} } = widget;
  if (kind !== "button" || properties.actionType !== "filter") return;
  const last = told.at(-1);
  if (properties.filtersAreApplied === true) {
    const isNew = last?.applyButtonFilters === true && last.appliedFiltersMap === undefined;
    const appliedFiltersMap = toFilterKeyMap(properties.appliedFilters);
    if (!isNew || !appliedFiltersMap) return;
    const named = { ...last, appliedFiltersMap };
    parameters.rewriteSteps(id, (step) => [step === last ? named : step]).commit();
    return;
  }
  if (!last) {
    const isUntouched = !parameters.getWidgetParameter(id, "downLevels")?.length;
    if (isUntouched) parameters.applyDownlevel(id, { applyButtonFilters: false });
    return;
  }
  const released = { ...last, applyButtonFilters: false, appliedFiltersMap: undefined };
  parameters
    .rewriteSteps(id, (step) => {
      if (step === last) return [released];
      return told.includes(step) ? [] : [step];
    })
    .commit();
}

/** Returns an object with the key and dimension of each filter as its keys. */
function toFilterKeyMap(filters: unknown): DownLevel | undefined {
  if (!Array.isArray(filters)) return undefined;
  return Object.fromEntries(
    filters.filter(isObject).map((filter) => [keyDimensionIdOf(filter), true]),
  );
}

/**
 * Whether a button may have set this filter. Before the widget has loaded, it is unknown whether the button
 * is pressed.
 */
export function canButtonSet({ id, kind, properties = {} }: Widget, filter: Filter): boolean {
  if (kind !== "button" || properties.filtersAreApplied === false) return false;
  if (filter.isDateFilter) return properties.actionType === "dateRange";
  const keys = toFilterKeyMap(properties.appliedFilters);
  return filter.widgetId === id || keys?.[filter.keyDimensionId] === true;
}

/**
 * Whether this step is the press of a button that has set this filter. If another button has set it since,
 * the filter names only that one.
 */
export function isSetByButton(filter: Filter, widgetId: number, step: DownLevel): boolean {
  if (filter.isDateFilter) return step.applyButtonDate === true;
  const { applyButtonFilters, appliedFiltersMap: keys } = step;
  if (applyButtonFilters !== true) return false;
  return isObject(keys) ? keys[filter.keyDimensionId] === true : filter.widgetId === widgetId;
}
