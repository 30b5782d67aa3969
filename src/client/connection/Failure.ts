/** Statuses by which servers, and hosts that stand before them, say that there is too much to do. */
const BUSY = [429, 502, 503, 504];
/** By this status, hosts give up what takes a server too long. */
const TOOK_TOO_LONG = 504;

type FailureReason =
  /** The session was lost or left; somebody else has taken over, and the caller just tidies up. */
  | "session"
  /** The server refused or failed. */
  | "server"
  /** No answer came. */
  | "network"
  /** The question was ended by its own asker. */
  | "replaced";

/** Why a question has brought nothing. */
export interface Failure {
  readonly ok: false;
  readonly reason: FailureReason;
  readonly status: number;
  /** For the user; empty when there is nothing to say. */
  readonly message: string;
  /** What the server sent along, if it can be read. */
  readonly data: unknown;
}

/** The failure that stands in an answer, though its status was good. */
export function toRefusal(message: string, data: unknown = null): Failure {
  return { ok: false, reason: "server", status: 200, message, data };
}

/**
 * The server does not get round to what is asked, of which this tells nothing. Thousands may hear so at
 * once: whoever then asks for more in its place makes it worse.
 */
export function isBusy({ reason, status }: Failure): boolean {
  return reason === "server" && BUSY.includes(status);
}

/** The server has not even begun with what was asked. In a moment, it may. */
export function isPutOff(failure: Failure): boolean {
  return isBusy(failure) && failure.status !== TOOK_TOO_LONG;
}

/** The server is away or starts anew, or something else has answered in its place. */
export function isUntried(failure: Failure): boolean {
  return [0, 200].includes(failure.status) || isPutOff(failure);
}

/** The server may have done what was asked all the same. Nobody has told what came of it. */
export function isUntold({ reason, status }: Failure): boolean {
  return reason === "network" || (reason === "server" && status === TOOK_TOO_LONG);
}

/** The server has looked at what was asked, and does not do it. */
export function isRefusal(failure: Failure): boolean {
  return failure.reason === "server" && !isBusy(failure);
}

/** Its user has stopped waiting for it. */
export function isGivenUp({ reason, message }: Failure): boolean {
  return reason === "network" && message === "";
}

/** There is no line, or the server starts anew: the same question may be answered in a minute. */
export function isPassing(failure: Failure): boolean {
  const { reason, status } = failure;
  if (reason !== "server") return reason === "network";
  // A page with the status 200 is from whatever stands before a server that is not there.
  return isBusy(failure) || status >= 500 || status === 200;
}

/** The server itself lets nobody in with what was sent. A host before it refuses with a page, not with data. */
export function isRefusedSignIn({ status, data }: Failure): boolean {
  return status === 401 && data !== null;
}
