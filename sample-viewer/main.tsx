import { configure } from "mobx";
import { createRoot } from "react-dom/client";
import { loadEmbeddedTexts } from "../src/embedded/text/embeddedTexts.ts";
import { readPageLanguage } from "../src/embedded/text/pageTexts.ts";
import { installHostGlobals } from "./services/installHostGlobals.ts";
import { Viewer } from "./Viewer.ts";
import { ViewerPage } from "./ViewerPage.tsx";

configure({ enforceActions: "never" });

/** Resolves when the embedded views are available. Their script may have run before this one. */
const areViewsReady = new Promise((resolve) => {
  if ("EmbeddedViews" in globalThis) resolve(undefined);
  else addEventListener("embeddedviewsready", resolve, { once: true });
});

const language = readPageLanguage();
const root = document.documentElement;
// The format of numbers follows `lang`, which must match the language of the texts.
if (language === "english" && !root.lang.startsWith("en")) root.lang = "en";
const viewer = new Viewer(await loadEmbeddedTexts(language));
installHostGlobals(viewer);
// When the user goes back, browsers may restore the page with all its figures. Reload it, because the user
// may have signed out since.
addEventListener("pageshow", ({ persisted }) => persisted && location.reload());
await areViewsReady;
const container = document.querySelector("#viewer");
// Don't use React's strict mode. During development, it would unmount each view and mount it again, as if the
// user had left it.
if (container) createRoot(container).render(<ViewerPage viewer={viewer} />);
await viewer.start();
