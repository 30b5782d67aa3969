import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { selectionFields } from "../filters/selections.ts";
import { readParameters, type WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import {
  type DashboardState,
  decodeParameters,
  isIdentifiedByHandleOnly,
} from "./DashboardState.ts";
import { type DashboardReference, identifyingFieldsOf, referenceToFields } from "./references.ts";
import { dashboardContextFields } from "./requestFields.ts";

/** What to explore: a widget or, without `widgetId`, a whole dashboard, which may be new and empty. */
export interface ExploreTarget {
  readonly widgetId?: number;
  readonly parameters: readonly WidgetParameter[];
  /** The filters of the dashboard that the widget comes from. */
  readonly workspaceFilters?: unknown;
}

/** Reads from an address what to explore. A negative widget id stands for the whole dashboard. */
export function readExploreTarget(
  widgetId: unknown,
  parameters: unknown,
  workspaceFilters?: unknown,
): ExploreTarget {
  const source = Number(widgetId ?? -1);
  return {
    ...(source >= 0 && { widgetId: source }),
    parameters: readParameters(parameters),
    workspaceFilters,
  };
}

/**
 * Returns what to explore if a reference asks for that, and undefined if the dashboard should just be opened.
 */
export function exploreTargetOf({ spawnedWidgetId, spawnedWidgetParams }: DashboardReference) {
  return spawnedWidgetId ? readExploreTarget(spawnedWidgetId, spawnedWidgetParams) : undefined;
}

/** Returns the request for a dashboard as it was saved, or for a new one. */
export function openRequestFields(
  app: App,
  wanted: DashboardReference,
  spawn?: ExploreTarget,
): RequestFields {
  const named = referenceToFields(wanted);
  return {
    resource: "dashboard",
    // With widget states, servers expect an "update".
    action: spawn ? "spawn" : named.widgetStates ? "update" : "open",
    ...(spawn && { widgetId: spawn.widgetId ?? null }),
    ...dashboardContextFields(app, {
      names: { sid: findExploreSource(app, wanted, spawn)?.sid, ...named },
      steps: spawn?.parameters ?? [],
      choices: initialSelections(app, named, spawn),
      looks: undefined,
      places: app.locations.applied,
    }),
  };
}

/**
 * Returns the open dashboard if the widget to explore belongs to it. By its handle, the server also finds
 * changes that were not saved. Once the dashboard has been saved, its handle still stands for the earlier
 * version, so it is not used.
 */
export function findExploreSource(
  { dashboards: { current } }: App,
  { id }: DashboardReference,
  spawn: ExploreTarget | undefined,
): Dashboard | undefined {
  if (spawn?.widgetId === undefined || current?.description.id !== id) return undefined;
  // An explored dashboard has the id of its original, and the original is wanted.
  const isMeant = !current?.saved && !current?.isExplored;
  return isMeant ? current : undefined;
}

/**
 * All servers accept the filters of an explored widget in `workspaceFilters`, even if they expect other
 * filters in another field.
 */
function initialSelections(
  { features }: App,
  { filteredSelections, filterValues }: RequestFields,
  { workspaceFilters }: Partial<ExploreTarget> = {},
): RequestFields {
  if (workspaceFilters) return { workspaceFilters: JSON.stringify(workspaceFilters) };
  // If a link contains filters, an empty selection would override them.
  return (filteredSelections ?? filterValues) === undefined ? selectionFields([], features) : {};
}

/** Returns the request for a dashboard as the user left it. */
export function restoreRequestFields(
  app: App,
  wanted: DashboardReference,
  state: DashboardState,
): RequestFields {
  const { dbParams = {}, sid, widgetState = [] } = state;
  const { widgets, ...choices } = dbParams;
  // Without the filters of a link. They only applied when the user followed it, and may have been changed
  // since.
  const names = identifyingFieldsOf(wanted);
  return {
    resource: "dashboard",
    action: "update",
    ...dashboardContextFields(app, {
      // Without a handle, the server opens the dashboard again. It must not add the user's global filters,
      // because the last selection is sent and replaces them.
      names:
        sid === undefined
          ? { ...names, useGlobalFilterSet: false }
          : { ...(!isIdentifiedByHandleOnly(state) && names), sid },
      steps: decodeParameters(widgets),
      choices,
      looks: widgetState,
      places: app.locations.applied,
    }),
  };
}
