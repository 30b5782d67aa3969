import { drawThumbnail } from "./dashboards/thumbnail.ts";
import { showPage } from "./pages.ts";
import { type Call, decode, type PublicRoutes, refuse } from "./routing.ts";
import { MIDNIGHT } from "./strict/theme.ts";

const NO_PICTURE = "There is no such picture.";

/** Style sheets, images and settings, which clients load as files. */
export const files: PublicRoutes = {
  "": introduce,
  "managed-settings.json": offerSettings,
  // Clients load this file if they can't get the style settings of a data set.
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
  // The web viewer loads images from below its own address.
  "viewer/uploadedimages/*": showUploaded,
};

function showThumbnail({ state, request }: Call): Response {
  const id = /([^/]+)\.svg$/.exec(request.path)?.[1];
  const dashboard = state.catalogue.dashboards.find((candidate) => candidate.id === id);
  if (!dashboard) return refuse(404, NO_PICTURE);
  return new Response(drawThumbnail(dashboard), { headers: { "content-type": "image/svg+xml" } });
}

/** Clients encode the whole path of an image, including its slashes. */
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

/** The settings that a company's device management would pass to the app at its first start. */
function offerSettings({ base }: Call): unknown {
  return {
    loginSettingsClientDirty: true,
    loginSettings: { serverUrl: base, serverIndex: "0" },
  };
}

/** With these classes, a server's style sheet sets the colours of clients. */
function colourClasses(accent: string, section: string): string {
  return `.primary-section { background-color: ${section}; }
.secondary-background-color { background-color: ${accent}; }
.secondary-font-color { color: #ffffff; }
`;
}

function styleSheet(css: string): Response {
  return new Response(css, { headers: { "content-type": "text/css; charset=utf-8" } });
}
