import type { Call, PublicRoutes } from "../routing.ts";

/** Links to dashboards that people open in a browser. The page for large screens has an address of its own. */
export const links: PublicRoutes = { viewer: openClient, "viewer.aspx": openClient };

/** People go on in the client, which lies above this server. */
function openClient({ request, base }: Call): Response {
  const link = `orvane://${base}/viewer?${new URLSearchParams(request.fields)}`;
  const location = `${new URL(base).origin}/#open/${encodeURIComponent(link)}`;
  return new Response(null, { status: 303, headers: { location } });
}
