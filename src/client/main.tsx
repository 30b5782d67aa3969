import "./olderBrowsers.ts";
import { when } from "mobx";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { log } from "../shared/core/log.ts";
import { ignoreStrayKeys } from "../shared/ui/input/keys.ts";
import { scrollByKeys } from "../shared/ui/input/scrollKeys.ts";
import { endSwipes } from "../shared/ui/input/swipes.ts";
import { ignoreStrayTaps } from "../shared/ui/input/taps.ts";
import { markZoomedPage } from "../shared/ui/input/zoomedPage.ts";
import { Client } from "./app/Client.ts";
import { ClientView, loadAppView } from "./app/ClientView.tsx";
import { type IntentExtras, isIntent } from "./app/links/Links.ts";
import { startServiceWorker } from "./device/startServiceWorker.ts";
import { webDevice } from "./device/WebDevice.ts";

/** The page as it came: loading dots, and behind them a way to try again. */
const element = document.getElementById("client") ?? document.body;
const beginning = [...element.children];
ignoreStrayTaps("body");
ignoreStrayKeys("body");
endSwipes("body");
scrollByKeys();
markZoomedPage();
const root = createRoot(element, {
  // The root can't be taken away while it draws.
  onUncaughtError: (error) => queueMicrotask(() => giveUp(error)),
});

/** The first page comes before what fetches all others. */
const HEAD_START_MS = 1000;

async function start(): Promise<Client> {
  if (element.classList.contains("is-too-old")) throw new Error("This browser is too old");
  const design = getComputedStyle(document.documentElement);
  if (!design.getPropertyValue("--color-text")) throw new Error("The styles have not come");
  putStylesFirst();
  if (import.meta.env.PROD) setTimeout(() => void startServiceWorker(), HEAD_START_MS);
  const client = await Client.open(webDevice());
  // What lies behind the sign-in comes while that runs. A failure is told when it is needed.
  if (client.entrance.automaticSignIn.isWanted) loadAppView().catch(() => undefined);
  const started = client.start();
  // Until then the page's own dots stand. What is shown then is shown at once, before whatever else
  // the browser has to do.
  await Promise.race([started, when(() => client.hasPage)]);
  flushSync(() => root.render(<ClientView client={client} />));
  await started;
  return client;
}

/**
 * The page's styles stand at its end, so that it shows something before they have come. Those of what
 * lies behind the sign-in are added to its head, and would lose against them.
 */
function putStylesFirst(): void {
  const link = document.querySelector('body > link[rel="stylesheet"]');
  if (!link) return;
  const first = link.cloneNode();
  first.addEventListener("load", () => link.remove());
  document.head.append(first);
}

/** Nothing can be shown any more but the way to try again. */
function giveUp(error: unknown): void {
  log.error("The client could not go on", error);
  root.unmount();
  element.replaceChildren(...beginning);
  element.classList.add("has-failed");
}

// The page of a build for one organisation may set it, too.
if (__IS_BRANDED__) globalThis.USE_CUSTOM_THEME = true;
const started = start();
started.catch(giveUp);

// By these names the shells hand over links and what other apps want opened. Some come before there
// is a page, and wait until it is known where the user is.
Object.assign(globalThis, {
  handleOpenURL: async (link: string, choosesPlace?: boolean, allowsWebSchemes?: boolean) =>
    (await started).links.openUrl(link, { choosesPlace, allowsWebSchemes }),
  IntentHandler: ({ extras }: { extras?: IntentExtras | null }) => {
    if (!isIntent(extras)) return false;
    void started.then(({ links }) => links.openIntent(extras));
    return true;
  },
  onPause: () => tellLife("pause"),
  onResume: () => tellLife("resume"),
});

/** Shells know of it even where the page in them stays visible. */
function tellLife(event: "pause" | "resume"): void {
  void started.then(({ entrance }) => entrance.device.life.fireEvent(event));
}
