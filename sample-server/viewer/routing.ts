import type { Call } from "../routing.ts";
import { decodePathPart, refuse } from "../routing.ts";
import type { Session } from "../ServerState.ts";
import { type Fields, toFields } from "../widgets/json.ts";
import type { OpenDashboard } from "./dashboard/OpenDashboard.ts";

export interface ViewerCall extends Call {
  readonly session: Session;
  /** The variable parts of the path, such as `sid`. */
  readonly path: Readonly<Record<string, string>>;
  /** The fields of a JSON body. */
  readonly body: Fields;
}

/**
 * By method and path below `/server/viewer/`, such as `GET api/dashboards/:sid`. Each resource has its own
 * file with routes, and `routes.ts` lists them.
 */
export type ViewerRoutes = Readonly<
  Record<`${"GET" | "POST" | "DELETE"} ${string}`, (call: ViewerCall) => unknown>
>;

/** Returns a function that answers the request. Undefined if no route matches. */
export function findViewerRoute(
  routes: ViewerRoutes,
  call: Call & { session: Session },
): (() => unknown) | undefined {
  const { method, path: requestedPath, json } = call.request;
  const operation = `${method} ${requestedPath.replace(/^viewer\//i, "").replace(/\/$/, "")}`;
  for (const [pattern, answer] of Object.entries(routes)) {
    const path = matchPath(pattern, operation);
    if (path) return () => answer({ ...call, path, body: toFields(json) });
  }
  return undefined;
}

/**
 * Passes the open dashboard with this handle to `answer`. If the answer contains an `errorMessage`, it gets
 * the status 400.
 */
export function withOpenDashboard(
  { state, session }: ViewerCall,
  sid: string | undefined,
  answer: (dashboard: OpenDashboard) => unknown,
): unknown {
  const dashboard = state.viewerDashboards.get(sid ?? "");
  if (!dashboard?.belongsTo(session)) return refuse(409, "Please open the dashboard again.");
  return refuseOnError(answer(dashboard));
}

/** Like `withOpenDashboard`, for routes that contain the handle as `:sid`. */
export const withDashboardInPath =
  (answer: (dashboard: OpenDashboard, call: ViewerCall) => unknown) => (call: ViewerCall) =>
    withOpenDashboard(call, call.path.sid, (dashboard) => answer(dashboard, call));

export function refuseOnError(answer: unknown): unknown {
  const { errorMessage } = toFields(answer);
  return typeof errorMessage === "string" ? refuse(400, errorMessage) : answer;
}

function matchPath(pattern: string, operation: string): Record<string, string> | undefined {
  const patternParts = pattern.split("/");
  const parts = operation.split("/");
  if (patternParts.length !== parts.length) return undefined;
  const values: Record<string, string> = {};
  for (const [index, part] of parts.entries()) {
    const patternPart = patternParts[index] ?? "";
    if (patternPart.startsWith(":")) values[patternPart.slice(1)] = decodePathPart(part);
    else if (patternPart.toLowerCase() !== part.toLowerCase()) return undefined;
  }
  return values;
}
