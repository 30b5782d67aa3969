import { type Call, refuse } from "../routing.ts";
import { filterDimensions } from "./columns/headerTexts.ts";
import { precision } from "./columns/precision.ts";
import { sorts } from "./columns/sorts.ts";
import { sparklines } from "./columns/sparklines.ts";
import { timeFrames } from "./columns/timeFrames.ts";
import { dashboards } from "./dashboards.ts";
import { handleData } from "./dataHandler.ts";
import { dynamicFilters } from "./dynamic-filters/dynamicFilterRoutes.ts";
import { exceptions } from "./exceptions.ts";
import { cohorts } from "./filters/cohorts.ts";
import { collections } from "./filters/collections.ts";
import { lookups } from "./filters/lookups.ts";
import { members } from "./filters/members.ts";
import { merging } from "./filters/merging.ts";
import { recipientFilters } from "./filters/recipientFilters.ts";
import { ownFigures } from "./grids/ownFigures.ts";
import { images } from "./images.ts";
import { importing } from "./importing.ts";
import { linking } from "./linking.ts";
import { findSession } from "./login.ts";
import { quickActions } from "./quick-actions/routes.ts";
import { findViewerRoute, type ViewerRoutes } from "./routing.ts";
import { session } from "./session.ts";
import { answerBarely } from "./strict/answerBarely.ts";
import { readIds } from "./strict/textIds.ts";

/** All requests of the web viewer. Each resource has its own file, and is listed here. */
const routes: ViewerRoutes = {
  "POST DataHandler.ashx": handleData,
  ...session,
  ...dashboards,
  ...members,
  ...collections,
  ...merging,
  ...filterDimensions,
  ...precision,
  ...sorts,
  ...sparklines,
  ...timeFrames,
  ...linking,
  ...ownFigures,
  ...exceptions,
  ...dynamicFilters,
  ...recipientFilters,
  ...images,
  ...importing,
  ...quickActions,
  ...cohorts,
  ...lookups,
};

/** If the session has expired, the status is 401, and the page leads to its sign-in. */
export function answerViewer(call: Call): unknown {
  const found = findSession(call);
  if (!found) return refuse(401, "The session has expired.");
  const { isStrict } = found.dataSet;
  const asked = isStrict ? readIds(call) : call;
  const answer = findViewerRoute(routes, { ...asked, session: found });
  if (!answer) return refuse(404, `There is no ${call.request.path}.`);
  return isStrict ? answerBarely(call, answer()) : answer();
}
