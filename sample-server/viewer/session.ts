import { ADD_WIDGET_CONFIGS } from "../widgets/dialogs/analysisTypes.ts";
import type { ViewerCall, ViewerRoutes } from "./routing.ts";

/** Returns what the page of the web viewer needs at its start, and how long its requests took. */
export const sessionRoutes: ViewerRoutes = {
  "GET api/session": describeSession,
  "GET api/traces": ({ state }) => state.traces.toJSON(),
};

function describeSession({ session: { instanceId, user, dataSet } }: ViewerCall): unknown {
  return {
    instanceId,
    userName: user.name,
    serverFeatures: { mixTypesEnabled: true, dataStreaming: false },
    userPreferences: { confirmClose: true },
    hideCollectionCategoriesInViewer: false,
    isBuilder: user.isAdmin,
    isAdvancedViewer: user.isAdvancedViewer,
    dataSetId: dataSet.id,
    /** If this is true, the page passes only the required properties to its views. */
    isStrict: dataSet.isStrict ?? false,
    /** The types into which users can change a widget. */
    widgetTypes: ADD_WIDGET_CONFIGS.filter(({ analysisToolkit }) => analysisToolkit),
    permissions: { engineComparative: true },
  };
}
