import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { selectionFields } from "../filters/selections.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import { type DashboardState, decodeParameters } from "./historyState.ts";
import { type DashboardToOpen, fieldsToName, fieldsToOpen } from "./references.ts";
import { fieldsAbout } from "./requestFields.ts";

/** A new dashboard that begins with a widget of the open one, or with nothing. */
export interface Spawn {
  readonly widgetId?: number;
  readonly parameters: readonly WidgetParameter[];
  /** The filters of the dashboard that the widget comes from. */
  readonly workspaceFilters?: unknown;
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
      names: { ...(spawn?.widgetId !== undefined && handleOf(app, wanted)), ...named },
      steps: spawn?.parameters ?? [],
      choices: selectionsToBegin(app, named, spawn),
      looks: undefined,
      places: app.locations.applied,
    }),
  };
}

/**
 * Of the open dashboard, the server also knows what only its handle stands for. One that was saved
 * since is no longer what the handle stands for.
 */
function handleOf({ dashboards: { current } }: App, { id }: DashboardToOpen): RequestFields {
  const isMeant = current?.description.id === id && !current?.entry.isSaved;
  return isMeant ? { sid: current?.sid } : {};
}

/** Servers of any kind take what a widget brings along by the same name. */
function selectionsToBegin(
  { features }: App,
  { filteredSelections }: RequestFields,
  { workspaceFilters }: Partial<Spawn> = {},
): RequestFields {
  if (workspaceFilters) return { workspaceFilters: JSON.stringify(workspaceFilters) };
  return filteredSelections === undefined ? selectionFields([], features) : {};
}

/** Asks for a dashboard as the user left it. */
export function fieldsToReturn(
  app: App,
  wanted: DashboardToOpen,
  { dbParams = {}, saved, sid, widgetState = [] }: DashboardState,
): RequestFields {
  const { widgets, ...choices } = dbParams;
  return {
    resource: "dashboard",
    action: "update",
    ...fieldsAbout(app, {
      names: {
        // The filters of a link were in force when it was followed. What was chosen since counts now.
        ...fieldsToName(wanted),
        ...(saved?.copy && { id: saved.copy.openedId }),
        // Without a handle the server begins anew. The filters are already those that count.
        ...(sid === undefined ? { useGlobalFilterSet: false } : { sid }),
      },
      steps: decodeParameters(widgets),
      choices,
      looks: widgetState,
      places: app.locations.applied,
    }),
  };
}
