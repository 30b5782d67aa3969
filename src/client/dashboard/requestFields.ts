import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { LAYOUT_MODE } from "../connection/User.ts";
import { writeLocations } from "../location/Locations.ts";
import type { WidgetParameters } from "../widgets/WidgetParameters.ts";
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
