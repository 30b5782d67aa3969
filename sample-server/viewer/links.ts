import type { Call, PublicRoutes } from "../routing.ts";

/**
 * Links to dashboards that users open in a browser. They lead to the phone client. The web viewer has another
 * address.
 */
export const links: PublicRoutes = { viewer: openClient, "viewer.aspx": openClient };

/** The client is at the root of the same origin. */
function openClient({ request, base }: Call): Response {
  const link = `orvane://${base}/viewer?${new URLSearchParams(request.fields)}`;
  const location = `${new URL(base).origin}/#open/${encodeURIComponent(link)}`;
  return new Response(null, { status: 303, headers: { location } });
}
