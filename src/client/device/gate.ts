/*
 * The host of the client may let nobody through without a sign-in of its own, as some companies have it
 * for all that is theirs. A page that the service worker has kept would never lead there.
 */

/** Ends the address of a visit to the client's page that the worker leaves to the host. */
export const VISIT = "?host";

/** The host wants something before it gives its files. */
export function isGate({ status, type }: Response): boolean {
  return type === "opaqueredirect" || status === 401 || status === 403;
}
