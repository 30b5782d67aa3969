import { isObject } from "../../../shared/core/json.ts";
import type { Filter } from "../../widgets/Filter.ts";
import type { DownLevel, PendingChange, WidgetParameters } from "../../widgets/WidgetParameters.ts";
import { isSameFilter } from "./purposes.ts";

/**
 * A part of a map or a breadcrumb has set or removed a filter of the dashboard by a step, which the
 * server would repeat after what the user chooses in the panel.
 */
export function withdrawSelections(
  changed: readonly Filter[],
  parameters: WidgetParameters,
): readonly PendingChange[] {
  const isOver = ({ action, filterItem }: DownLevel) => {
    if (!isObject(filterItem)) return false;
    if (action === "applyselections") return changed.some((each) => isSameFilter(each, filterItem));
    // One that was removed may come back as another type.
    const isBack = (each: Filter) => isSameFilter(each, { ...filterItem, type: each.type });
    return action === "removefilteritem" && changed.some(isBack);
  };
  return parameters
    .toList()
    .filter(({ downLevels = [] }) => downLevels.some(isOver))
    .map(({ id }) => parameters.rewriteSteps(id, (step) => (isOver(step) ? [] : [step])));
}
