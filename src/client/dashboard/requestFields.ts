import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { LAYOUT_MODE, type StoredLocation } from "../connection/User.ts";
import { writeLocations } from "../location/Locations.ts";
import type { WidgetParameter } from "../widgets/WidgetParameters.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { WidgetState } from "./DashboardResponse.ts";
import { encodeParameters } from "./DashboardState.ts";

/**
 * All that a server must be told of a dashboard with each request about it, as it keeps next to nothing
 * in between. Whoever asks has to know every part, or to say that there is none.
 */
export interface Told {
  /** By which the server finds the dashboard, and what else a link says of it. */
  readonly names: RequestFields;
  /** What its user did to the widgets. */
  readonly steps: readonly WidgetParameter[];
  /** What is chosen in its filters, as requests carry it. */
  readonly choices: RequestFields;
  /** How its widgets look. Some questions leave that to the server. */
  readonly looks: readonly WidgetState[] | undefined;
  /** The places that it is about. */
  readonly places: readonly StoredLocation[];
}

/** The actions that tell the server how the widgets look. */
const ACTIONS_WITH_STATES = ["open", "update", "share"];

/** What every request about a dashboard carries, whether it is open, was left or is kept. */
export function fieldsAbout(
  { features, user }: App,
  { names, steps, choices, looks, places }: Told,
): RequestFields {
  return {
    requestSingleLayout: user.layoutMode === LAYOUT_MODE.SINGLE,
    lazyLoadFilters: true,
    skipFlags: JSON.stringify(["FirstByMenu", "SecondByMenu"]),
    useKeyDim: features.hasFeature("globalFilterSets"),
    lazyLoadWidgets: true,
    ...choices,
    widgets: encodeParameters(steps),
    locationSelections: writeLocations(places),
    ...(looks && stateFields(looks)),
    ...names,
  };
}

/** Completes a request with all that the server must know of an open dashboard, but for its names. */
export function completeFields(
  app: App,
  dashboard: Dashboard,
  fields: RequestFields,
): RequestFields {
  const { editor, layout, parameters, selections, widgetStates } = dashboard;
  const visible = layout.visibleWidgets.map(({ id }) => id);
  const namesWidgets = Boolean(fields.widgetId || fields.widgetIds) || visible.length === 0;
  const { isSingleLayout } = fields;
  return {
    ...fieldsAbout(app, {
      names: {},
      steps: parameters.toList(),
      choices: choicesBeside(fields, selections),
      looks: ACTIONS_WITH_STATES.includes(String(fields.action)) ? widgetStates : undefined,
      places: app.locations.applied,
    }),
    ...(isSingleLayout !== undefined && { requestSingleLayout: isSingleLayout }),
    ...(!namesWidgets && { widgetIds: JSON.stringify(visible) }),
    ...editor.fields,
    ...fields,
  };
}

/** By which a request names an open dashboard. */
export function nameFields(
  { names, openedId, sid }: Dashboard,
  { action, id }: RequestFields,
): RequestFields {
  // What happens in the catalogue has a path and type of its own, beside those that led here.
  if (action === "save" || action === "tree") return { id: openedId, sid };
  // One that brings the id of a copy is not about what the handle stands for.
  return id === undefined || id === openedId ? { ...names, sid } : {};
}

/** What is selected in the filters, unless a question brings selections of its own. */
export function choicesBeside(
  { filterSelections, workspaceFilters }: RequestFields,
  selections: RequestFields,
): RequestFields {
  const hasOwn = filterSelections !== undefined || workspaceFilters !== undefined;
  return hasOwn ? {} : selections;
}

/** How the widgets look. Which tab is in front, only the client's own history remembers. */
export function stateFields(states: readonly WidgetState[]): RequestFields {
  return { widgetStates: JSON.stringify(states.map(({ activeTab: _, ...state }) => state)) };
}
