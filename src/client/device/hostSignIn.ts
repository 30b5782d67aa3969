/*
 * Some companies require a sign-in for everything on their hosts, even for the client's files. If the service
 * worker sends stored files, the user never sees that sign-in. The client must then open it.
 */

/**
 * The query with which the client opens its own page to see the host's sign-in. The service worker passes
 * this request on to the host, instead of sending the stored page.
 */
export const HOST_SIGN_IN_QUERY = "?host";
/** All versions of the client's HTML page contain this, and no other page does. */
const CLIENT_PAGE_MARKER = "appLoadingIndicator";

/**
 * Whether the host requires its own sign-in before it sends the client's files. Some hosts redirect or refuse
 * the request, others send their sign-in page instead of the file.
 */
export async function requiresHostSignIn(response: Response): Promise<boolean> {
  const { ok, status, type } = response;
  if (type === "opaqueredirect" || status === 401 || status === 403) return true;
  return ok && !(await response.clone().text()).includes(CLIENT_PAGE_MARKER);
}
