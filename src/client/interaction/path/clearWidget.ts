import type { JsonObject } from "../../../shared/core/json.ts";
import { isWidgetFilter, writeSelections } from "../../filters/selections.ts";
import { filtersOfWidget } from "../../filters/wholeChoices.ts";
import { EMPTY_SELECTION, type Filter } from "../../widgets/Filter.ts";
import { groupingStepFields, keyDimensionIdOf } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";
import { removeMembersFromSteps } from "../drill/removeMembersFromSteps.ts";
import { ofAllWidgets } from "./PathStep.ts";

const OWN_SELECTIONS = ["filterWidget", "tempCollection"];
const CLEARED_TYPES = ["dimensionFilter", ...OWN_SELECTIONS];

/**
 * Returns the change that leads back to the first level of the widget, and removes all members that the user
 * has selected on the way.
 */
export function clearPathUpdate(widget: Widget, host: WidgetHost): WidgetUpdate {
  const steps = host.parameters.getWidgetParameter(widget.id, "downLevels") ?? [];
  const touched = filteredKeyDimensions(widget);
  const { downLevels, keys } = removeMembersFromSteps(steps, touched);
  const viewBy = { isViewBy: true, ...groupingStepFields(widget.firstBy ?? {}, host.features) };
  return {
    parameters: { clearSavedDownlevels: true, downLevels: [...downLevels, viewBy] },
    filters: clearSelections(host.filters, new Set([...keys].filter((key) => touched.has(key)))),
    fields: ofAllWidgets,
  };
}

/**
 * Returns the change that removes the members from all filters of the widget, but keeps its current level.
 * Returns undefined if the filters can't be loaded.
 */
export async function clearFiltersUpdate(
  widget: Widget,
  host: WidgetHost,
): Promise<WidgetUpdate | undefined> {
  const own = filtersOfWidget(host, widget).filter(isWidgetFilter);
  // The step replaces all filters of the widget, so it must also contain the filters that stay.
  const left = await host.loadWholeFilters(own.flatMap(withoutMembers), widget);
  if (!left) return undefined;
  return {
    parameters: { clearSavedFilterSelections: true },
    downLevel: { widgetFilters: writeSelections(left, host.features), dateSetupId: null },
    filters: clearSelections(host.filters, filteredKeyDimensions(widget)),
    fields: ofAllWidgets,
  };
}

/**
 * Removes the members of a filter, or the whole filter of a collection. Filters that the user may not change
 * stay as they are.
 */
function withoutMembers(filter: Filter): readonly Filter[] {
  const { collection, isMemberFilter, permissions } = filter;
  if (permissions?.edit === false && !permissions.remove) return [filter];
  if (collection) return [];
  return [isMemberFilter ? filter.withSelection(EMPTY_SELECTION) : filter];
}

/** Returns the dashboard's filters without the members of these keys and dimensions. */
function clearSelections(filters: readonly Filter[], keys: ReadonlySet<string>): readonly Filter[] {
  return filters.flatMap((filter) => {
    if (!CLEARED_TYPES.includes(filter.type) || !keys.has(filter.keyDimensionId)) return [filter];
    return filter.type === "tempCollection" ? [] : [filter.withoutMembers()];
  });
}

/**
 * Returns the ids of all keys and dimensions that are filtered or drilled into. "1 3" is dimension 3 of key
 * 1.
 */
function filteredKeyDimensions({ filters = [] }: Widget): ReadonlySet<string> {
  return new Set(filters.filter(isFilterOrDrill).map(keyDimensionIdOf));
}

function isFilterOrDrill({ group, isDownlevelItem, type }: JsonObject): boolean {
  if (isDownlevelItem === true || group === "breadcrumb") return true;
  return group === "workspace" && OWN_SELECTIONS.includes(String(type));
}
