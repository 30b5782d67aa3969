import type { Call, PublicRoutes } from "../routing.ts";

/** If users open a link to a dashboard in a browser, it leads to the phone client. */
export const links: PublicRoutes = { viewer: openClient, "viewer.aspx": openClient };

/** The phone client is at the root of the server's origin. */
function openClient({ request, base }: Call): Response {
  const link = `orvane://${base}/viewer?${new URLSearchParams(request.fields)}`;
  const location = `${new URL(base).origin}/#open/${encodeURIComponent(link)}`;
  return new Response(null, { status: 303, headers: { location } });
}
