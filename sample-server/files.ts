import { UPLOADED_IMAGES } from "./dashboards/pictures.ts";
import { drawThumbnail } from "./dashboards/thumbnail.ts";
import { showPage } from "./pages.ts";
import { type Call, type PublicRoutes, refuse } from "./routing.ts";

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
  "themes/orchard.css": () => styleSheet("#3d6b35", "#2b4f25", "#eaf2e7"),
  "themes/harbour.css": () => styleSheet("#2f5597", "#213d6d", "#e8eef7"),
  "images/dashboards/*": showThumbnail,
  "uploadedimages/*": ({ request }) =>
    showImage(UPLOADED_IMAGES[request.path.slice("uploadedimages/".length)]),
};

function showThumbnail({ state, request }: Call): Response {
  const id = /([^/]+)\.svg$/.exec(request.path)?.[1];
  const dashboard = state.catalogue.dashboards.find((candidate) => candidate.id === id);
  return showImage(dashboard && drawThumbnail(dashboard));
}

function showImage(svg: string | undefined): Response {
  if (!svg) return refuse(404, "There is no such picture.");
  return new Response(svg, { headers: { "content-type": "image/svg+xml" } });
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
function offerSettings({ state, base }: Call): unknown {
  if (!state.offersManagedSettings) return refuse(404, "No settings are managed here.");
  return {
    loginSettingsClientDirty: true,
    loginSettings: { serverUrl: base, serverIndex: "0" },
  };
}

function styleSheet(accent: string, strong: string, wash: string): Response {
  const colours = `--color-accent: ${accent};
  --color-accent-strong: ${strong};
  --color-accent-wash: ${wash};`;
  return new Response(`:root {\n  ${colours}\n}\n`, {
    headers: { "content-type": "text/css; charset=utf-8" },
  });
}
