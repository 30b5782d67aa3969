import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { LAYOUT_MODE } from "../connection/User.ts";
import { writeLocations } from "../location/Locations.ts";
import type { WidgetParameters } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { WidgetState } from "./DashboardResponse.ts";
import { encodeParameters } from "./historyState.ts";

/** The actions that tell the server how the widgets look. */
const ACTIONS_WITH_STATES = ["open", "update", "share"];

/**
 * Completes a request with all that the server must know of an open dashboard. `names` are the fields
 * by which the server found it.
 */
export function completeFields(
  app: App,
  dashboard: Dashboard,
  names: RequestFields,
  fields: RequestFields,
): RequestFields {
  const { editor, layout, parameters, selections, widgetStates } = dashboard;
  const visible = layout.visibleWidgets.map(({ id }) => id);
  const namesWidgets = Boolean(fields.widgetId || fields.widgetIds) || visible.length === 0;
  return {
    ...clientFields(app, fields.isSingleLayout === undefined),
    ...nameFields(dashboard, names, fields),
    ...(ACTIONS_WITH_STATES.includes(String(fields.action)) && stateFields(widgetStates)),
    ...(!namesWidgets && { widgetIds: JSON.stringify(visible) }),
    ...widgetFields(parameters),
    ...filterFields(selections, fields),
    ...editor.fields,
    ...fields,
  };
}

function nameFields(
  { openedId, sid }: Dashboard,
  names: RequestFields,
  { action, id }: RequestFields,
): RequestFields {
  // What happens in the catalogue has a path and type of its own, beside those that led here.
  if (action === "save" || action === "tree") return { id: openedId, sid };
  // One that brings the id of a copy is not about what the handle stands for.
  return id === undefined || id === openedId ? { ...names, sid } : {};
}

/** What every request about a dashboard tells of this client. */
export function clientFields(
  { features, locations, user }: App,
  isSingleLayout = true,
): RequestFields {
  return {
    requestSingleLayout: isSingleLayout && user.layoutMode === LAYOUT_MODE.SINGLE,
    lazyLoadFilters: true,
    skipFlags: JSON.stringify(["FirstByMenu", "SecondByMenu"]),
    useKeyDim: features.hasFeature("globalFilterSets"),
    lazyLoadWidgets: true,
    locationSelections: writeLocations(locations.applied),
  };
}

/** What the user did to the widgets. The server keeps nothing of it between two requests. */
export function widgetFields(parameters: WidgetParameters): RequestFields {
  return { widgets: encodeParameters(parameters.toList()) };
}

/** What is selected in the filters, unless a question brings selections of its own. */
export function filterFields(
  selections: RequestFields,
  { filterSelections, workspaceFilters }: RequestFields,
): RequestFields {
  const hasOwn = filterSelections !== undefined || workspaceFilters !== undefined;
  return hasOwn ? {} : selections;
}

/** How the widgets look. Which tab is in front, only the client's own history remembers. */
export function stateFields(states: readonly WidgetState[]): RequestFields {
  return { widgetStates: JSON.stringify(states.map(({ activeTab: _, ...state }) => state)) };
}
