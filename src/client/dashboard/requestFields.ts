import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { LAYOUT_MODE, type StoredLocation } from "../connection/User.ts";
import { serializeLocations } from "../location/Locations.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { WidgetState } from "./DashboardResponse.ts";
import { encodeWidgetParameters } from "./DashboardState.ts";

/**
 * What each request about a dashboard must contain, because the server stores almost nothing between
 * requests. All fields are required, so that the compiler finds requests that lack one.
 */
export interface DashboardContext {
  /** The fields that identify the dashboard, and further ones from the link that has opened it. */
  readonly identifyingFields: RequestFields;
  /** The user's changes to the widgets. */
  readonly parameters: readonly WidgetParameter[];
  /** The selected filters, in the format of requests. */
  readonly filterFields: RequestFields;
  /**
   * How each widget looks, for example whether it shows a chart or a grid. If undefined, the server decides.
   */
  readonly widgetStates: readonly WidgetState[] | undefined;
  /** The selected locations. The figures are limited to them. */
  readonly locations: readonly StoredLocation[];
}

/** Only requests with these actions describe how the widgets look. */
const ACTIONS_WITH_STATES = ["open", "update", "share"];

/**
 * Returns the fields that all requests about a dashboard need. The dashboard need not be open: it may be an
 * offline copy, or one to which the user returns.
 */
export function dashboardContextFields(
  { features, user }: App,
  { identifyingFields, parameters, filterFields, widgetStates, locations }: DashboardContext,
): RequestFields {
  return {
    requestSingleLayout: user.layoutMode === LAYOUT_MODE.SINGLE,
    lazyLoadFilters: true,
    skipFlags: JSON.stringify(["FirstByMenu", "SecondByMenu"]),
    useKeyDim: features.hasFeature("globalFilterSets"),
    lazyLoadWidgets: true,
    ...filterFields,
    widgets: encodeWidgetParameters(parameters),
    locationSelections: serializeLocations(locations),
    ...(widgetStates && widgetStateFields(widgetStates)),
    ...identifyingFields,
  };
}

/** Adds the current state of the open dashboard to a request, such as its filters, but not its ids. */
export function addDashboardContext(
  app: App,
  dashboard: Dashboard,
  fields: RequestFields,
): RequestFields {
  const { editor, layout, parameters, filterFields, widgetStates } = dashboard;
  const visible = layout.visibleWidgets.map(({ id }) => id);
  const hasWidgetIds = Boolean(fields.widgetId || fields.widgetIds) || visible.length === 0;
  const { isSingleLayout } = fields;
  return {
    ...dashboardContextFields(app, {
      identifyingFields: {},
      parameters: parameters.toList(),
      filterFields: selectionsUnlessOverridden(fields, filterFields),
      widgetStates: ACTIONS_WITH_STATES.includes(String(fields.action)) ? widgetStates : undefined,
      locations: app.locations.appliedLocations,
    }),
    ...(isSingleLayout !== undefined && { requestSingleLayout: isSingleLayout }),
    ...(!hasWidgetIds && { widgetIds: JSON.stringify(visible) }),
    ...editor.draftRequestFields,
    ...fields,
  };
}

/** Returns the fields by which a request identifies the open dashboard. */
export function dashboardIdFields(
  { identifyingFields, openedId, sid }: Dashboard,
  { action, id }: RequestFields,
): RequestFields {
  // Requests to save the dashboard contain another path and type, which `identifyingFields` would override.
  if (action === "save" || action === "tree") return { id: openedId, sid };
  // The handle only belongs to the dashboard that was opened, not to others, such as a saved copy.
  return id === undefined || id === openedId ? { ...identifyingFields, sid } : {};
}

/** Returns the selected filters, unless the request contains its own. */
export function selectionsUnlessOverridden(
  { filterSelections, workspaceFilters }: RequestFields,
  selections: RequestFields,
): RequestFields {
  const hasOwn = filterSelections !== undefined || workspaceFilters !== undefined;
  return hasOwn ? {} : selections;
}

/**
 * Describes how the widgets look, but without their visible tabs. Only the browser's history stores these.
 */
export function widgetStateFields(states: readonly WidgetState[]): RequestFields {
  return { widgetStates: JSON.stringify(states.map(({ activeTab: _, ...state }) => state)) };
}
