import type { Call } from "../routing.ts";
import { decode, refuse } from "../routing.ts";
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
  const { method, path: asked, json } = call.request;
  const given = `${method} ${asked.replace(/^viewer\//i, "").replace(/\/$/, "")}`;
  for (const [pattern, answer] of Object.entries(routes)) {
    const path = matchPath(pattern, given);
    if (path) return () => answer({ ...call, path, body: toFields(json) });
  }
  return undefined;
}

/**
 * Passes the open dashboard with this handle to `answer`. If the answer contains an `errorMessage`, it gets
 * the status 400.
 */
export function aboutOpen(
  { state, session }: ViewerCall,
  sid: string | undefined,
  answer: (dashboard: OpenDashboard) => unknown,
): unknown {
  const dashboard = state.viewerDashboards.get(sid ?? "");
  if (!dashboard?.belongsTo(session)) return refuse(409, "Please open the dashboard again.");
  return orRefuse(answer(dashboard));
}

/** Like `withOpenDashboard`, for routes that contain the handle as `:sid`. */
export const inPath =
  (answer: (dashboard: OpenDashboard, call: ViewerCall) => unknown) => (call: ViewerCall) =>
    aboutOpen(call, call.path.sid, (dashboard) => answer(dashboard, call));

export function orRefuse(answer: unknown): unknown {
  const { errorMessage } = toFields(answer);
  return typeof errorMessage === "string" ? refuse(400, errorMessage) : answer;
}

function matchPath(pattern: string, given: string): Record<string, string> | undefined {
  const wanted = pattern.split("/");
  const parts = given.split("/");
  if (wanted.length !== parts.length) return undefined;
  const named: Record<string, string> = {};
  for (const [index, part] of parts.entries()) {
    const want = wanted[index] ?? "";
    if (want.startsWith(":")) named[want.slice(1)] = decode(part);
    else if (want.toLowerCase() !== part.toLowerCase()) return undefined;
  }
  return named;
}
