import type { Call, PublicRoutes } from "./routing.ts";

/** Where links to dashboards lead that are opened in a browser. This server has no dashboards there. */
export const viewer: PublicRoutes = { viewer: openClient, "viewer.aspx": openClient };

/** People go on in the client, which lies above this server. */
function openClient({ request, base }: Call): Response {
  const link = `orvane://${base}/viewer?${new URLSearchParams(request.fields)}`;
  const location = `${new URL(base).origin}/#open/${encodeURIComponent(link)}`;
  return new Response(null, { status: 303, headers: { location } });
}
