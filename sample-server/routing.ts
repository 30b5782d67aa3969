import type { ReceivedRequest } from "./requests.ts";
import type { ServerState, Session } from "./ServerState.ts";

/** A request, with everything that the code that answers it needs. */
export interface Call {
  readonly request: Omit<ReceivedRequest, "fields">;
  readonly fields: ReceivedRequest["fields"];
  /** The server's address, as users enter it. */
  readonly baseUrl: string;
  /** Aborts when the client cancels the request. */
  readonly signal: AbortSignal;
  readonly state: ServerState;
}

export interface SignedInCall extends Call {
  readonly session: Session;
}

/** Returns a response, or data that is sent as JSON. */
export type Handler<C> = (call: C) => unknown;

/**
 * Handlers by the name of the operation. A name that ends with `*` matches all operations with the same
 * beginning.
 */
export type PublicRoutes = Readonly<Record<string, Handler<Call>>>;
export type SignedInRoutes = Readonly<Record<string, Handler<SignedInCall>>>;

export function findRoute<Route>(
  routes: Readonly<Record<string, Route>>,
  operation: string,
): Route | undefined {
  if (Object.hasOwn(routes, operation)) return routes[operation];
  const names = Object.keys(routes).filter((name) => name.endsWith("*"));
  const name = names.find((pattern) => operation.startsWith(pattern.slice(0, -1)));
  return name === undefined ? undefined : routes[name];
}

export function refuse(status: number, errorMessage: string): Response {
  return Response.json({ errorMessage }, { status });
}

/** Returns the part unchanged if it can't be decoded. */
export function decodePathPart(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
