import { drawThumbnail } from "./dashboards/thumbnail.ts";
import { showPage } from "./pages.ts";
import { type Call, decode, type PublicRoutes, refuse } from "./routing.ts";
import { MIDNIGHT } from "./strict/theme.ts";

const NO_PICTURE = "There is no such picture.";

/** What lies beside the mobile handler as plain files. */
export const files: PublicRoutes = {
  "": introduce,
  "managed-settings.json": offerSettings,
  // The client reads this file where a data set's style settings fail.
  "mobileconfig.json": () => ({
    cssPath: "themes/harbour.css",
    logging: "allowed",
    features: {},
    chart: { seriesColors: ["#2f5597", "#e0a030", "#5d8f4b", "#b8573f", "#6d6a9c"] },
  }),
  "themes/orchard.css": () => styleSheet(colourClasses("#3d6b35", "#eaf2e7")),
  "themes/harbour.css": () => styleSheet(colourClasses("#2f5597", "#e8eef7")),
  "themes/midnight.css": () => styleSheet(MIDNIGHT),
  "images/dashboards/*": showThumbnail,
  "uploadedimages/*": showUploaded,
  // Pages for large screens ask below their own address.
  "viewer/uploadedimages/*": showUploaded,
};

function showThumbnail({ state, request }: Call): Response {
  const id = /([^/]+)\.svg$/.exec(request.path)?.[1];
  const dashboard = state.catalogue.dashboards.find((candidate) => candidate.id === id);
  if (!dashboard) return refuse(404, NO_PICTURE);
  return new Response(drawThumbnail(dashboard), { headers: { "content-type": "image/svg+xml" } });
}

/** Clients write the whole path as one part of the address. */
function showUploaded({ state, request }: Call): Response {
  const path = request.path.replace(/^.*?uploadedimages\//i, "");
  return state.images.find(decode(path)) ?? refuse(404, NO_PICTURE);
}

function introduce({ base }: Call): Response {
  return showPage(
    "Sample dashboard server",
    `<h1>Sample dashboard server</h1>
<p>Enter <b>${base}</b> as the server address in the app, and sign in as <b>demo</b> with the
password <b>demo</b>.</p>
<nav><a href="${base}/help/">Help</a></nav>`,
  );
}

/** What a company's device management would hand to the app at its first start. */
function offerSettings({ base }: Call): unknown {
  return {
    loginSettingsClientDirty: true,
    loginSettings: { serverUrl: base, serverIndex: "0" },
  };
}

/** Servers know these names, and nothing else of the clients that they colour. */
function colourClasses(accent: string, section: string): string {
  return `.primary-section { background-color: ${section}; }
.secondary-background-color { background-color: ${accent}; }
.secondary-font-color { color: #ffffff; }
`;
}

function styleSheet(css: string): Response {
  return new Response(css, { headers: { "content-type": "text/css; charset=utf-8" } });
}
