import { isObject } from "../../../shared/core/json.ts";
import type { Filter } from "../Filter.ts";
import { keyTextOf } from "../keyDimension.ts";
import type { Widget } from "../Widget.ts";
import type { DownLevel, WidgetParameters } from "../WidgetParameters.ts";

/*
 * What a button sets for the whole dashboard stands among the steps of its own widget, and holds for
 * as long as it stands there. Servers replay these steps: their names and forms are fixed.
 */

/** Puts into force what the button carries, or ends that. */
export function pressOf({ properties = {} }: Widget): DownLevel | undefined {
  const isPressed = properties.filtersAreApplied !== true;
  if (properties.actionType === "dateRange") return { applyButtonDate: isPressed };
  if (properties.actionType === "filter") return { applyButtonFilters: isPressed };
  return undefined;
}

/**
 * Takes over from an answer whether a button's filters are in force. `told` are the steps that the
 * server knew when it answered; of what the user has done since, it says nothing.
 */
export function settleButton(
  widget: Widget,
  told: readonly DownLevel[],
  parameters: WidgetParameters,
): void {
  const { kind, id, properties = {} } = widget;
  if (kind !== "button" || properties.actionType !== "filter") return;
  const last = told.at(-1);
  if (properties.filtersAreApplied === true) {
    const isNew = last?.applyButtonFilters === true && last.appliedFiltersMap === undefined;
    const appliedFiltersMap = mapFilters(properties.appliedFilters);
    if (!isNew || !appliedFiltersMap) return;
    const named = { ...last, appliedFiltersMap };
    parameters.rewriteSteps(id, (step) => [step === last ? named : step]).settle();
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
    .settle();
}

/** By the two ids of what a filter is about, in one text. */
function mapFilters(filters: unknown): DownLevel | undefined {
  if (!Array.isArray(filters)) return undefined;
  return Object.fromEntries(filters.filter(isObject).map((filter) => [keyTextOf(filter), true]));
}

/** Whether this filter may be set by a button. What has not come yet does not tell whether it is pressed. */
export function canSet({ id, kind, properties = {} }: Widget, filter: Filter): boolean {
  if (kind !== "button" || properties.filtersAreApplied === false) return false;
  if (filter.isOfDates) return properties.actionType === "dateRange";
  const keys = mapFilters(properties.appliedFilters);
  return filter.widgetId === id || keys?.[filter.keyDimension] === true;
}

/**
 * Whether a step of the widget is the press of a button that has set this filter. Another button may
 * have set it since, which alone the filter names then.
 */
export function isSetByButton(filter: Filter, widgetId: number, step: DownLevel): boolean {
  if (filter.isOfDates) return step.applyButtonDate === true;
  const { applyButtonFilters, appliedFiltersMap: keys } = step;
  if (applyButtonFilters !== true) return false;
  return isObject(keys) ? keys[filter.keyDimension] === true : filter.widgetId === widgetId;
}
