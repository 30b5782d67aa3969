import type { JsonObject } from "../../../shared/core/json.ts";
import { filtersOfWidget } from "../../filters/completeSelections.ts";
import { isWidgetFilter, selectionsToJson } from "../../filters/selections.ts";
import { EMPTY_SELECTION, type Filter } from "../../widgets/Filter.ts";
import { groupingStepFields, keyDimensionIdOf } from "../../widgets/keyDimension.ts";
import type { Widget } from "../../widgets/Widget.ts";
import type { WidgetHost, WidgetUpdate } from "../../widgets/WidgetHost.ts";
import { removeMembersFromSteps } from "../drill/removeMembersFromSteps.ts";

const SELECTION_TYPES = ["filterWidget", "tempCollection"];
const CLEARED_TYPES = ["dimensionFilter", ...SELECTION_TYPES];

/**
 * Returns the change that leads back to the first level of the widget, and removes the members that the user
 * has selected on the way there.
 */
export function createClearPathUpdate(widget: Widget, host: WidgetHost): WidgetUpdate {
  const steps = host.parameters.getWidgetParameter(widget.id, "downLevels") ?? [];
  const filteredKeys = listFilteredKeyDimensions(widget);
  const { downLevels, clearedKeys } = removeMembersFromSteps(steps, filteredKeys);
  const groupingStep = {
    isViewBy: true,
    ...groupingStepFields(widget.firstBy ?? {}, host.features),
  };
  return {
    parameters: { clearSavedDownlevels: true, downLevels: [...downLevels, groupingStep] },
    filters: clearDashboardFilters(
      host.filters,
      new Set([...clearedKeys].filter((key) => filteredKeys.has(key))),
    ),
    affectsOtherWidgets: true,
  };
}

/**
 * Returns the change that removes the members from all filters of the widget, but keeps the level to which
 * the user has drilled. Returns undefined if the filters can't be loaded.
 */
export async function createClearFiltersUpdate(
  widget: Widget,
  host: WidgetHost,
): Promise<WidgetUpdate | undefined> {
  const widgetFilters = filtersOfWidget(host, widget).filter(isWidgetFilter);
  // The new step replaces all filters of the widget, so it must also contain those that don't change.
  const remainingFilters = await host.loadCompleteFilters(
    widgetFilters.flatMap(clearWidgetFilter),
    widget,
  );
  if (!remainingFilters) return undefined;
  return {
    parameters: { clearSavedFilterSelections: true },
    downLevel: {
      widgetFilters: selectionsToJson(remainingFilters, host.features),
      dateSetupId: null,
    },
    filters: clearDashboardFilters(host.filters, listFilteredKeyDimensions(widget)),
    affectsOtherWidgets: true,
  };
}

/**
 * Returns a filter without its members. A filter for a saved collection is removed completely. Filters that
 * the user may not change stay as they are.
 */
function clearWidgetFilter(filter: Filter): readonly Filter[] {
  const { collection, isMemberFilter, permissions } = filter;
  if (permissions?.edit === false && !permissions.remove) return [filter];
  if (collection) return [];
  return [isMemberFilter ? filter.withSelection(EMPTY_SELECTION) : filter];
}

/** Removes the members of these keys and dimensions from the dashboard's filters. */
function clearDashboardFilters(
  filters: readonly Filter[],
  keys: ReadonlySet<string>,
): readonly Filter[] {
  return filters.flatMap((filter) => {
    if (!CLEARED_TYPES.includes(filter.type) || !keys.has(filter.keyDimensionId)) return [filter];
    return filter.type === "tempCollection" ? [] : [filter.withoutMembers()];
  });
}

/**
 * Returns the keys and dimensions of all members by which a widget is filtered, or into which the user has
 * drilled. "1 3" is dimension 3 of key 1.
 */
function listFilteredKeyDimensions({ filters = [] }: Widget): ReadonlySet<string> {
  return new Set(filters.filter(isFilterOrDrill).map(keyDimensionIdOf));
}

function isFilterOrDrill({ group, isDownlevelItem, type }: JsonObject): boolean {
  if (isDownlevelItem === true || group === "breadcrumb") return true;
  return group === "workspace" && SELECTION_TYPES.includes(String(type));
}
