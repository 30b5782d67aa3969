import type { Call, PublicRoutes } from "../routing.ts";

/** If users open a link to a dashboard in a browser, it leads to the phone client. */
export const dashboardLinkRoutes: PublicRoutes = {
  viewer: redirectToClient,
  "viewer.aspx": redirectToClient,
};

/** The phone client is at the root of the server's origin. */
function redirectToClient({ fields, baseUrl }: Call): Response {
  const link = `orvane://${baseUrl}/viewer?${new URLSearchParams(fields)}`;
  const location = `${new URL(baseUrl).origin}/#open/${encodeURIComponent(link)}`;
  return new Response(null, { status: 303, headers: { location } });
}
