/** HTTP statuses of overloaded servers, and of proxies in front of them. */
const BUSY_STATUSES = [429, 502, 503, 504];
/** A proxy stopped waiting for the server. */
const GATEWAY_TIMEOUT = 504;

type FailureReason =
  /** The session was lost or closed. `SessionGuard` informs the user about this, so the caller need not. */
  | "session"
  /** The server refused the request, or failed. */
  | "server"
  /** There was no answer, or the user cancelled. */
  | "network"
  /** The caller aborted the request. */
  | "replaced";

export interface Failure {
  readonly ok: false;
  readonly reason: FailureReason;
  readonly status: number;
  /** The text for the user. Empty if there is nothing to report. */
  readonly message: string;
  /** The body of the answer. Null if it was unreadable. */
  readonly data: unknown;
}

/** Creates a failure for an error that the server reported with a success status. */
export function createRefusal(message: string, data: unknown = null): Failure {
  return { ok: false, reason: "server", status: 200, message, data };
}

/**
 * The server is overloaded. Don't send another request instead, because thousands of clients may get this
 * answer at once.
 */
export function isServerBusy({ reason, status }: Failure): boolean {
  return reason === "server" && BUSY_STATUSES.includes(status);
}

/** The server is overloaded and has not processed the request. It may accept the request in a moment. */
export function isRejectedByBusyServer(failure: Failure): boolean {
  return isServerBusy(failure) && failure.status !== GATEWAY_TIMEOUT;
}

/**
 * The server has not processed the request: it is unreachable, restarting or overloaded, or something else
 * has answered.
 */
export function isUnprocessed(failure: Failure): boolean {
  return [0, 200].includes(failure.status) || isRejectedByBusyServer(failure);
}

/** The server may have processed the request, but there was no answer that says so. */
export function isResultUnknown({ reason, status }: Failure): boolean {
  return reason === "network" || (reason === "server" && status === GATEWAY_TIMEOUT);
}

/** The server has processed the request and refused it. */
export function isRefusal(failure: Failure): boolean {
  return failure.reason === "server" && !isServerBusy(failure);
}

export function isCancelled({ reason, message }: Failure): boolean {
  return reason === "network" && message === "";
}

/** The server is unreachable or restarting. The same request may succeed in a minute. */
export function isTemporary(failure: Failure): boolean {
  const { reason, status } = failure;
  if (reason !== "server") return reason === "network";
  // A page with the status 200 comes from a proxy in front of a server that is down.
  return isServerBusy(failure) || status >= 500 || status === 200;
}

/** The dashboard server itself has rejected the credentials. A proxy would send a page, not data. */
export function isRefusedSignIn({ status, data }: Failure): boolean {
  return status === 401 && data !== null;
}
