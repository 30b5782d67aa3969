import type { ReceivedRequest } from "./requests.ts";
import type { ServerState, Session } from "./ServerState.ts";

export interface Call {
  readonly request: ReceivedRequest;
  readonly fields: ReceivedRequest["fields"];
  /** The address that a user would type to reach this server. */
  readonly base: string;
  /** The client has given the request up. */
  readonly signal: AbortSignal;
  readonly state: ServerState;
}

export interface SignedInCall extends Call {
  readonly session: Session;
}

/** Answers with a response of its own, or with anything that becomes JSON. */
export type Handler<C> = (call: C) => unknown;

/** By the operation's name; one that ends with `*` takes all operations that begin like it. */
export type PublicRoutes = Readonly<Record<string, Handler<Call>>>;
export type SignedInRoutes = Readonly<Record<string, Handler<SignedInCall>>>;

export function findRoute<Route>(
  routes: Readonly<Record<string, Route>>,
  operation: string,
): Route | undefined {
  if (Object.hasOwn(routes, operation)) return routes[operation];
  const names = Object.keys(routes).filter((name) => name.endsWith("*"));
  const name = names.find((start) => operation.startsWith(start.slice(0, -1)));
  return name === undefined ? undefined : routes[name];
}

export function refuse(status: number, errorMessage: string): Response {
  return Response.json({ errorMessage }, { status });
}

/** A part of an address. One that can't be decoded stays as it is. */
export function decode(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}
