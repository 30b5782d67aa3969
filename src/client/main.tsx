import "./olderBrowsers.ts";
import { when } from "mobx";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { log } from "../shared/core/log.ts";
import { ignoreStrayKeys } from "../shared/ui/input/keys.ts";
import { enableScrollKeys } from "../shared/ui/input/scrollKeys.ts";
import { endInvisibleSwipes } from "../shared/ui/input/swipes.ts";
import { ignoreStrayTaps } from "../shared/ui/input/taps.ts";
import { trackPageZoom } from "../shared/ui/input/zoomedPage.ts";
import { Client } from "./app/Client.ts";
import { ClientView, loadAppView } from "./app/ClientView.tsx";
import { type IntentExtras, isSupportedIntent } from "./app/links/Links.ts";
import { startServiceWorker } from "./device/startServiceWorker.ts";
import { createWebDevice } from "./device/WebDevice.ts";

/** In the HTML page, this element contains loading dots and the message that the start has failed. */
const element = document.getElementById("client") ?? document.body;
const initialChildren = [...element.children];
ignoreStrayTaps("body");
ignoreStrayKeys("body");
endInvisibleSwipes("body");
enableScrollKeys();
trackPageZoom();
const root = createRoot(element, {
  // React can't unmount the root while it is drawing.
  onUncaughtError: (error) => queueMicrotask(() => showStartFailure(error)),
});

/**
 * The service worker fetches all files of the client. It starts this much later, so that it doesn't delay the
 * first page.
 */
const SERVICE_WORKER_DELAY_MS = 1000;

async function start(): Promise<Client> {
  if (element.classList.contains("is-too-old")) throw new Error("This browser is too old");
  await applyStyles();
  const design = getComputedStyle(document.documentElement);
  if (!design.getPropertyValue("--color-text")) throw new Error("The styles have not come");
  if (import.meta.env.PROD) setTimeout(() => void startServiceWorker(), SERVICE_WORKER_DELAY_MS);
  const client = await Client.create(createWebDevice());
  // Load the other pages during the automatic sign-in. If this fails, `ClientView` loads them again and
  // reports the failure.
  if (client.entrance.automaticSignIn.isEnabled) loadAppView().catch(() => undefined);
  const started = client.start();
  // The loading dots of the HTML page stay until there is something to show. `flushSync` then replaces them
  // at once.
  await Promise.race([started, when(() => client.isReadyToShow)]);
  flushSync(() => root.render(<ClientView client={client} />));
  await started;
  return client;
}

/** The HTML page only preloads the client's style sheet, so that the loading dots appear first. */
async function applyStyles(): Promise<void> {
  const preload = document.querySelector('link[rel="preload"][as="style"]');
  // The development server adds the styles itself.
  if (!preload) return;
  const link = preload.cloneNode() as HTMLLinkElement;
  link.rel = "stylesheet";
  const settled = new Promise((resolve) => {
    link.onload = resolve;
    link.onerror = resolve;
  });
  preload.replaceWith(link);
  await settled;
}

/** Shows the failure message of the HTML page, which has a button to try again. */
function showStartFailure(error: unknown): void {
  log.error("The client could not go on", error);
  root.unmount();
  element.replaceChildren(...initialChildren);
  element.classList.add("has-failed");
}

// A branded build keeps its own design instead of the server's. An organisation's HTML page may also set this
// itself.
if (__IS_BRANDED__) globalThis.USE_CUSTOM_THEME = true;
const started = start();
started.catch(showStartFailure);

// Native apps around the client call these functions to pass on links and requests of other apps. They may do
// so before the client has started.
Object.assign(globalThis, {
  handleOpenURL: async (link: string, selectsLocation?: boolean, allowsWebSchemes?: boolean) =>
    (await started).links.openUrl(link, { selectsLocation, allowsWebSchemes }),
  IntentHandler: ({ extras }: { extras?: IntentExtras | null }) => {
    if (!isSupportedIntent(extras)) return false;
    void started.then(({ links }) => links.openIntent(extras));
    return true;
  },
  onPause: () => fireLifecycleEvent("pause"),
  onResume: () => fireLifecycleEvent("resume"),
});

/**
 * Native apps call this when they go to the background or come back, because the page in them may stay
 * visible.
 */
function fireLifecycleEvent(event: "pause" | "resume"): void {
  void started.then(({ entrance }) => entrance.device.lifecycle.fireEvent(event));
}
