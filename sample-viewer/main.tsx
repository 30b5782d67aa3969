import { configure } from "mobx";
import { createRoot } from "react-dom/client";
import { loadEmbeddedTexts } from "../src/embedded/text/embeddedTexts.ts";
import { readPageLanguage } from "../src/embedded/text/pageTexts.ts";
import { installServices } from "./services/install.ts";
import { Viewer } from "./Viewer.ts";
import { ViewerPage } from "./ViewerPage.tsx";

configure({ enforceActions: "never" });

/** The views come with a script of their own, which may be there first. */
const areViewsReady = new Promise((resolve) => {
  if ("EmbeddedViews" in globalThis) resolve(undefined);
  else addEventListener("embeddedviewsready", resolve, { once: true });
});

const language = readPageLanguage();
const root = document.documentElement;
// Figures are written as the texts beside them.
if (language === "english" && !root.lang.startsWith("en")) root.lang = "en";
const viewer = new Viewer(await loadEmbeddedTexts(language));
installServices(viewer);
// Browsers keep the page for the way back, with all its figures. Its user may have signed out since.
addEventListener("pageshow", ({ persisted }) => persisted && location.reload());
await areViewsReady;
const place = document.querySelector("#viewer");
// Not in strict mode: while developing, that would end each view and mount it anew, as if its user had left.
if (place) createRoot(place).render(<ViewerPage viewer={viewer} />);
await viewer.start();
