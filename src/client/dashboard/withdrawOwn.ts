import { isObject } from "../../shared/core/json.ts";
import { isSameFilter } from "../interaction/search/purposes.ts";
import { canSet, isSetByButton } from "../widgets/button/buttonSteps.ts";
import type { Filter } from "../widgets/Filter.ts";
import type { WidgetUpdate } from "../widgets/WidgetHost.ts";
import type { DownLevel, PendingChange } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";

const NO_DATES = { dateSetups: undefined, thisDateRange: undefined, lastDateRange: undefined };
const NO_PRICES = { appliedEquiv: undefined };

/**
 * What the user chooses for the whole dashboard takes the place of what single widgets were given before,
 * and of what buttons, maps and paths have set for all: the server would repeat that. What comes later
 * counts again, whatever the server remembers of the order.
 */
export function withdrawOwn(
  { filters: before, parameters, widgets }: Pick<Dashboard, "filters" | "parameters" | "widgets">,
  { chosenAnew = [], downLevel, filters = before }: WidgetUpdate,
): readonly PendingChange[] {
  // Each as it was, and as it is to be.
  const changed = [
    ...chosenAnew,
    ...before.filter((filter) => !filters.includes(filter)),
    ...filters.filter((filter) => !before.includes(filter)),
  ];
  // The press of a button has its time, as all steps have. Values have none.
  const isPressed = [downLevel].flat().some((step) => step?.applyButtonDate === true);
  if (changed.length === 0 && !isPressed) return [];
  const dates = datesIn(filters);
  // Without dates for all, each widget shows its own.
  const hasDates = dates !== "" && dates !== datesIn(before);
  const hasPrices = pricesIn(filters) !== pricesIn(before);
  const isOver = (id: number, step: DownLevel) =>
    step.dateSetup === undefined
      ? changed.some((filter) => isSetByButton(filter, id, step) || isAbout(filter, step))
      : hasDates;
  // Of a button that was pressed when the dashboard was saved or shared, only the server knows the step.
  const saved = widgets.filter((widget) => changed.some((filter) => canSet(widget, filter)));
  const values = { ...((hasDates || isPressed) && NO_DATES), ...(hasPrices && NO_PRICES) };
  return [
    ...saved.map(({ id }) => parameters.begin(id, { parameters: { clearSavedDownlevels: true } })),
    ...parameters
      .toList()
      .flatMap(({ id }) => [
        parameters.begin(id, { parameters: values }),
        parameters.rewriteSteps(id, (step) => (isOver(id, step) ? [] : [step])),
      ]),
  ];
}

function datesIn(filters: readonly Filter[]): string {
  return filters.find(({ isOfDates }) => isOfDates)?.chosenForAll ?? "";
}

function pricesIn(filters: readonly Filter[]): string {
  return filters.find(({ isOfPrices }) => isOfPrices)?.chosen[0]?.value ?? "";
}

/** Whether a step of a widget has chosen or removed the same as this filter of the dashboard. */
function isAbout(filter: Filter, { action, filterItem }: DownLevel): boolean {
  if (!isObject(filterItem)) return false;
  if (action === "applyselections") return isSameFilter(filter, filterItem);
  // One that was removed may come back as another type.
  const { type } = filter;
  return action === "removefilteritem" && isSameFilter(filter, { ...filterItem, type });
}
