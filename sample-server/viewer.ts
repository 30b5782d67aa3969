import { escapeHtml, showPage } from "./pages.ts";
import type { Call, PublicRoutes } from "./routing.ts";

/** Where links to dashboards lead that are opened in a browser. This server has no dashboards there. */
export const viewer: PublicRoutes = { viewer: showViewer, "viewer.aspx": showViewer };

function showViewer({ request, base }: Call): Response {
  const link = `orvane://${base}/viewer?${new URLSearchParams(request.fields)}`;
  const client = `${new URL(base).origin}/#open/${encodeURIComponent(link)}`;
  return showPage(
    "Dashboard",
    `<h1>Dashboard</h1><p>This sample server shows its dashboards in the app only.</p>
<nav><a href="${escapeHtml(client)}">Open it there</a></nav>`,
  );
}
