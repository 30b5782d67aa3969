/*
 * Some companies require a sign-in for everything on their hosts, also for the client's files. If the service
 * worker sends stored files, the user never sees that sign-in. The client must then open it.
 */

/**
 * If the address of the client's page ends with this, the service worker passes the request on to the host.
 */
export const VISIT = "?host";
/** All versions of the client's HTML page contain this, and no other page does. */
const OWN_MARK = "appLoadingIndicator";

/**
 * Whether the host requires something before it sends the client's files. Some hosts then send their sign-in
 * page instead of each file.
 */
export async function isGate(answer: Response): Promise<boolean> {
  const { ok, status, type } = answer;
  if (type === "opaqueredirect" || status === 401 || status === 403) return true;
  return ok && !(await answer.clone().text()).includes(OWN_MARK);
}
