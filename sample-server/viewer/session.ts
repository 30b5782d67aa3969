import { ADD_WIDGET_CONFIGS } from "../widgets/dialogs/analysisTypes.ts";
import type { ViewerCall, ViewerRoutes } from "./routing.ts";

/** What a page has to know before anything else, and what became of its requests. */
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
    /** The page is to treat its views as coolly as the server does. */
    isStrict: dataSet.isStrict ?? false,
    /** What widgets can be turned into. */
    widgetTypes: ADD_WIDGET_CONFIGS.filter(({ analysisToolkit }) => analysisToolkit),
    /** Those that a user lacks are false. */
    permissions: { engineComparative: true },
  };
}
