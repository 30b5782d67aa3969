import { ADD_WIDGET_CONFIGS } from "../widgets/dialogs/analysisTypes.ts";
import type { ViewerCall, ViewerRoutes } from "./routing.ts";

/** What a page needs to know first, and how long its requests took. */
export const session: ViewerRoutes = {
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
    /** In this case, the page also passes only the required properties to its views. */
    isStrict: dataSet.isStrict ?? false,
    /** The types into which users can change a widget. */
    widgetTypes: ADD_WIDGET_CONFIGS.filter(({ analysisToolkit }) => analysisToolkit),
    /** A permission that the user lacks is false. */
    permissions: { engineComparative: true },
  };
}
