import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { selectionFields } from "../filters/selections.ts";
import { readParameters, type WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import { type DashboardState, decodeParameters, isUnderHandleAlone } from "./DashboardState.ts";
import { type DashboardToOpen, fieldsToName, fieldsToOpen } from "./references.ts";
import { fieldsAbout } from "./requestFields.ts";

/** A new dashboard that begins with a widget of the open one, or with nothing. */
export interface Spawn {
  readonly widgetId?: number;
  readonly parameters: readonly WidgetParameter[];
  /** The filters of the dashboard that the widget comes from. */
  readonly workspaceFilters?: unknown;
}

/** Reads what an address says of something to explore. Without a widget, the number is below 0. */
export function readSpawn(
  widgetId: unknown,
  parameters: unknown,
  workspaceFilters?: unknown,
): Spawn {
  const source = Number(widgetId ?? -1);
  return {
    ...(source >= 0 && { widgetId: source }),
    parameters: readParameters(parameters),
    workspaceFilters,
  };
}

/** An encoded address can say that its dashboard is to be explored. */
export function spawnIn({ spawnedWidgetId, spawnedWidgetParams }: DashboardToOpen) {
  return spawnedWidgetId ? readSpawn(spawnedWidgetId, spawnedWidgetParams) : undefined;
}

/** Asks for a dashboard as it was saved, or for a new one. */
export function fieldsToBegin(app: App, wanted: DashboardToOpen, spawn?: Spawn): RequestFields {
  const named = fieldsToOpen(wanted);
  return {
    resource: "dashboard",
    // With the looks of widgets it is no plain opening any more.
    action: spawn ? "spawn" : named.widgetStates ? "update" : "open",
    ...(spawn && { widgetId: spawn.widgetId ?? null }),
    ...fieldsAbout(app, {
      names: { sid: sourceOf(app, wanted, spawn)?.sid, ...named },
      steps: spawn?.parameters ?? [],
      choices: selectionsToBegin(app, named, spawn),
      looks: undefined,
      places: app.locations.applied,
    }),
  };
}

/**
 * The open dashboard, if the widget to explore is one of its own. The server also knows what only its
 * handle stands for, which is no longer what was saved since.
 */
export function sourceOf(
  { dashboards: { current } }: App,
  { id }: DashboardToOpen,
  spawn: Spawn | undefined,
): Dashboard | undefined {
  if (spawn?.widgetId === undefined || current?.description.id !== id) return undefined;
  // What is explored already has the id of the dashboard that it came from.
  const isMeant = !current?.saved && !current?.isExplored;
  return isMeant ? current : undefined;
}

/** Servers of any kind take what a widget brings along by the same name. */
function selectionsToBegin(
  { features }: App,
  { filteredSelections, filterValues }: RequestFields,
  { workspaceFilters }: Partial<Spawn> = {},
): RequestFields {
  if (workspaceFilters) return { workspaceFilters: JSON.stringify(workspaceFilters) };
  // Beside a link's own filters, an empty choice would say that there are none.
  return (filteredSelections ?? filterValues) === undefined ? selectionFields([], features) : {};
}

/** Asks for a dashboard as the user left it. */
export function fieldsToReturn(
  app: App,
  wanted: DashboardToOpen,
  state: DashboardState,
): RequestFields {
  const { dbParams = {}, sid, widgetState = [] } = state;
  const { widgets, ...choices } = dbParams;
  // The filters of a link were in force when it was followed. What was chosen since counts now.
  const names = fieldsToName(wanted);
  return {
    resource: "dashboard",
    action: "update",
    ...fieldsAbout(app, {
      // Without a handle the server begins anew. The filters are already those that count.
      names:
        sid === undefined
          ? { ...names, useGlobalFilterSet: false }
          : { ...(!isUnderHandleAlone(state) && names), sid },
      steps: decodeParameters(widgets),
      choices,
      looks: widgetState,
      places: app.locations.applied,
    }),
  };
}
