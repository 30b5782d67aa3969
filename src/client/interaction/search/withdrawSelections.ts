import { isObject } from "../../../shared/core/json.ts";
import type { Filter } from "../../widgets/Filter.ts";
import type { DownLevel, PendingChange, WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { isSameFilter } from "./purposes.ts";

/**
 * A part of a map or an edited breadcrumb has set a filter of the dashboard by a step, which the
 * server would repeat after what the user chooses in the panel.
 */
export function withdrawSelections(
  changed: readonly Filter[],
  parameters: WidgetParameters,
): readonly PendingChange[] {
  const isOver = ({ action, filterItem }: DownLevel) =>
    action === "applyselections" &&
    isObject(filterItem) &&
    changed.some((filter) => isSameFilter(filter, filterItem));
  return parameters
    .toList()
    .filter(({ downLevels = [] }) => downLevels.some(isOver))
    .map(({ id }) => parameters.rewriteSteps(id, (step) => (isOver(step) ? [] : [step])));
}
