import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import type { Features } from "../connection/Features.ts";
import { LAYOUT_MODE } from "../connection/User.ts";
import { selectionFields } from "../filters/selections.ts";
import { writeLocations } from "../location/Locations.ts";
import type { Filter } from "../widgets/Filter.ts";
import type { WidgetParameters } from "../widgets/WidgetParameters.ts";
import type { WidgetState } from "./DashboardResponse.ts";
import { encodeParameters } from "./historyState.ts";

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
  filters: readonly Filter[],
  features: Features,
  { filterSelections, workspaceFilters }: RequestFields,
): RequestFields {
  const hasOwn = filterSelections !== undefined || workspaceFilters !== undefined;
  return hasOwn ? {} : selectionFields(filters, features);
}

/** How the widgets look. Which tab is in front, only the client's own history remembers. */
export function stateFields(states: readonly WidgetState[]): RequestFields {
  return { widgetStates: JSON.stringify(states.map(({ activeTab: _, ...state }) => state)) };
}
