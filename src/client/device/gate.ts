/*
 * The host of the client may let nobody through without a sign-in of its own, as some companies have it
 * for all that is theirs. A page that the service worker has kept would never lead there.
 */

/** Ends the address of a visit to the client's page that the worker leaves to the host. */
export const VISIT = "?host";
/** Stands in the client's page, of whatever version, and in no other. */
const OWN_MARK = "appLoadingIndicator";

/** The host wants something before it gives its files. Some give the page for that in place of any. */
export async function isGate(answer: Response): Promise<boolean> {
  const { ok, status, type } = answer;
  if (type === "opaqueredirect" || status === 401 || status === 403) return true;
  return ok && !(await answer.clone().text()).includes(OWN_MARK);
}
