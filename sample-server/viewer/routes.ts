import { type Call, refuse } from "../routing.ts";
import { filterDimensions } from "./columns/headerTexts.ts";
import { precision } from "./columns/precision.ts";
import { sorts } from "./columns/sorts.ts";
import { sparklines } from "./columns/sparklines.ts";
import { timeFrames } from "./columns/timeFrames.ts";
import { dashboardRoutes } from "./dashboards.ts";
import { answerDataHandler } from "./dataHandler.ts";
import { dynamicFilters } from "./dynamic-filters/dynamicFilterRoutes.ts";
import { exceptionRoutes } from "./exceptions.ts";
import { cohorts } from "./filters/cohorts.ts";
import { collections } from "./filters/collections.ts";
import { lookups } from "./filters/lookups.ts";
import { members } from "./filters/members.ts";
import { merging } from "./filters/merging.ts";
import { recipientFilters } from "./filters/recipientFilters.ts";
import { ownFigures } from "./grids/ownFigures.ts";
import { imageRoutes } from "./images.ts";
import { importRoutes } from "./importing.ts";
import { linkingRoutes } from "./linking.ts";
import { findSession } from "./login.ts";
import { quickActions } from "./quick-actions/routes.ts";
import { findViewerRoute, type ViewerRoutes } from "./routing.ts";
import { sessionRoutes } from "./session.ts";
import { answerBarely } from "./strict/answerBarely.ts";
import { readIds } from "./strict/textIds.ts";

/** All requests of the web viewer. Each resource has its own file, and is listed here. */
const routes: ViewerRoutes = {
  "POST DataHandler.ashx": answerDataHandler,
  ...sessionRoutes,
  ...dashboardRoutes,
  ...members,
  ...collections,
  ...merging,
  ...filterDimensions,
  ...precision,
  ...sorts,
  ...sparklines,
  ...timeFrames,
  ...linkingRoutes,
  ...ownFigures,
  ...exceptionRoutes,
  ...dynamicFilters,
  ...recipientFilters,
  ...imageRoutes,
  ...importRoutes,
  ...quickActions,
  ...cohorts,
  ...lookups,
};

/** If the session has expired, the status is 401, and the page leads to its sign-in. */
export function answerViewerRequest(call: Call): unknown {
  const session = findSession(call);
  if (!session) return refuse(401, "The session has expired.");
  const { isStrict } = session.dataSet;
  const restoredCall = isStrict ? readIds(call) : call;
  const answer = findViewerRoute(routes, { ...restoredCall, session });
  if (!answer) return refuse(404, `There is no ${call.request.path}.`);
  return isStrict ? answerBarely(call, answer()) : answer();
}
