import { drawThumbnail } from "./dashboards/thumbnail.ts";
import { makePageResponse } from "./pages.ts";
import { type Call, decodePathPart, type PublicRoutes, refuse } from "./routing.ts";
import { MIDNIGHT_STYLES } from "./strict/theme.ts";

const IMAGE_MISSING = "There is no such picture.";

/** Style sheets, images and settings, which clients load as files. */
export const fileRoutes: PublicRoutes = {
  "": showIntroduction,
  "managed-settings.json": describeManagedSettings,
  // Clients load this file if they can't get the style settings of a data set.
  "mobileconfig.json": () => ({
    cssPath: "themes/harbour.css",
    logging: "allowed",
    features: {},
    chart: { seriesColors: ["#2f5597", "#e0a030", "#5d8f4b", "#b8573f", "#6d6a9c"] },
  }),
  "themes/orchard.css": () => makeStyleResponse(makeThemeStyles("#3d6b35", "#eaf2e7")),
  "themes/harbour.css": () => makeStyleResponse(makeThemeStyles("#2f5597", "#e8eef7")),
  "themes/midnight.css": () => makeStyleResponse(MIDNIGHT_STYLES),
  "images/dashboards/*": showThumbnail,
  "uploadedimages/*": showUploadedImage,
  // The web viewer loads images from below its own address.
  "viewer/uploadedimages/*": showUploadedImage,
};

function showThumbnail({ state, request }: Call): Response {
  const id = /([^/]+)\.svg$/.exec(request.path)?.[1];
  const dashboard = state.catalogue.dashboards.find((candidate) => candidate.id === id);
  if (!dashboard) return refuse(404, IMAGE_MISSING);
  return new Response(drawThumbnail(dashboard), { headers: { "content-type": "image/svg+xml" } });
}

/** Clients encode the whole path of an image, including its slashes. */
function showUploadedImage({ state, request }: Call): Response {
  const path = request.path.replace(/^.*?uploadedimages\//i, "");
  return state.images.getImageResponse(decodePathPart(path)) ?? refuse(404, IMAGE_MISSING);
}

function showIntroduction({ baseUrl }: Call): Response {
  return makePageResponse(
    "Sample dashboard server",
    `<h1>Sample dashboard server</h1>
<p>Enter <b>${baseUrl}</b> as the server address in the app, and sign in as <b>demo</b> with the
password <b>demo</b>.</p>
<nav><a href="${baseUrl}/help/">Help</a></nav>`,
  );
}

/** The settings that a company's device management would pass to the app at its first start. */
function describeManagedSettings({ baseUrl }: Call): unknown {
  return {
    loginSettingsClientDirty: true,
    loginSettings: { serverUrl: baseUrl, serverIndex: "0" },
  };
}

/** With these classes, a server's style sheet sets the colours of clients. */
function makeThemeStyles(accent: string, section: string): string {
  return `.primary-section { background-color: ${section}; }
.secondary-background-color { background-color: ${accent}; }
.secondary-font-color { color: #ffffff; }
`;
}

function makeStyleResponse(css: string): Response {
  return new Response(css, { headers: { "content-type": "text/css; charset=utf-8" } });
}
