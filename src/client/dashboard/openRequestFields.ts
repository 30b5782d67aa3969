import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { selectionFields } from "../filters/selections.ts";
import { readWidgetParameters, type WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  type DashboardReference,
  identifyingFieldsOf,
  referenceToRequestFields,
} from "./DashboardReference.ts";
import {
  type DashboardState,
  decodeWidgetParameters,
  isIdentifiedByHandleOnly,
} from "./DashboardState.ts";
import { dashboardContextFields } from "./requestFields.ts";

/** What to explore: a widget or, without `widgetId`, a whole dashboard. It may be a new, empty dashboard. */
export interface ExploreTarget {
  readonly widgetId?: number;
  readonly parameters: readonly WidgetParameter[];
  /** The filters of the dashboard to which the widget belongs. */
  readonly workspaceFilters?: unknown;
}

/**
 * Reads what to explore from the parts of an address. A negative widget id stands for the whole dashboard.
 */
export function readExploreTarget(
  widgetId: unknown,
  parameters: unknown,
  workspaceFilters?: unknown,
): ExploreTarget {
  const source = Number(widgetId ?? -1);
  return {
    ...(source >= 0 && { widgetId: source }),
    parameters: readWidgetParameters(parameters),
    workspaceFilters,
  };
}

/** Returns the widget or dashboard to explore. Undefined if the reference only opens a dashboard. */
export function exploreTargetOf({
  spawnedWidgetId,
  spawnedWidgetParams,
}: DashboardReference): ExploreTarget | undefined {
  return spawnedWidgetId ? readExploreTarget(spawnedWidgetId, spawnedWidgetParams) : undefined;
}

/** Returns the fields of the request that opens a dashboard as it was saved, or a new one. */
export function openRequestFields(
  app: App,
  reference: DashboardReference,
  exploreTarget?: ExploreTarget,
): RequestFields {
  const named = referenceToRequestFields(reference);
  return {
    resource: "dashboard",
    // If the request describes how the widgets look, servers expect "update".
    action: exploreTarget ? "spawn" : named.widgetStates ? "update" : "open",
    ...(exploreTarget && { widgetId: exploreTarget.widgetId ?? null }),
    ...dashboardContextFields(app, {
      identifyingFields: { sid: findExploreSource(app, reference, exploreTarget)?.sid, ...named },
      parameters: exploreTarget?.parameters ?? [],
      filterFields: initialSelections(app, named, exploreTarget),
      widgetStates: undefined,
      locations: app.locations.appliedLocations,
    }),
  };
}

/**
 * Returns the open dashboard if the widget to explore belongs to it. The server then also finds changes that
 * were not saved, because they exist under the dashboard's handle. Returns undefined if the dashboard was
 * saved, because its handle stands for the earlier version.
 */
export function findExploreSource(
  { dashboards: { current } }: App,
  { id }: DashboardReference,
  exploreTarget: ExploreTarget | undefined,
): Dashboard | undefined {
  if (exploreTarget?.widgetId === undefined || current?.description.id !== id) return undefined;
  // The open dashboard has the right id, but it is not the source if it is explored, or if its handle stands
  // for an earlier version.
  const isSource = !current?.saved && !current?.isExplored;
  return isSource ? current : undefined;
}

/**
 * Returns the filters for the request that opens a dashboard. For an explored widget, servers read them from
 * `workspaceFilters`.
 */
function initialSelections(
  { features }: App,
  { filteredSelections, filterValues }: RequestFields,
  { workspaceFilters }: Partial<ExploreTarget> = {},
): RequestFields {
  if (workspaceFilters) return { workspaceFilters: JSON.stringify(workspaceFilters) };
  // If the link contains filters, don't send an empty selection, which would override them.
  return (filteredSelections ?? filterValues) === undefined ? selectionFields([], features) : {};
}

/** Returns the fields of the request that opens a dashboard as the user left it. */
export function restoreRequestFields(
  app: App,
  reference: DashboardReference,
  state: DashboardState,
): RequestFields {
  const { dbParams = {}, sid, widgetState = [] } = state;
  const { widgets, ...filterFields } = dbParams;
  // The link may also contain filters. They are left out here, because the user may have changed them since.
  const names = identifyingFieldsOf(reference);
  return {
    resource: "dashboard",
    action: "update",
    ...dashboardContextFields(app, {
      // Without a handle, the server opens the dashboard again. It must not add the filters that are locked
      // for all dashboards, because the request contains the user's last selection.
      identifyingFields:
        sid === undefined
          ? { ...names, useGlobalFilterSet: false }
          : { ...(!isIdentifiedByHandleOnly(state) && names), sid },
      parameters: decodeWidgetParameters(widgets),
      filterFields,
      widgetStates: widgetState,
      locations: app.locations.appliedLocations,
    }),
  };
}
