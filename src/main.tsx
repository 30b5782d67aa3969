import { when } from "mobx";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { Client } from "./app/Client.ts";
import { ClientView } from "./app/ClientView.tsx";
import type { IntentExtras } from "./app/links/Links.ts";
import { log } from "./core/log.ts";
import { startServiceWorker } from "./device/startServiceWorker.ts";
import { webDevice } from "./device/WebDevice.ts";

/** The page as it came: loading dots, and behind them a way to try again. */
const element = document.getElementById("client") ?? document.body;
const beginning = [...element.children];
const root = createRoot(element);

/** The first page comes before what fetches all others. */
const HEAD_START_MS = 1000;

async function start(): Promise<void> {
  if (import.meta.env.PROD) setTimeout(() => void startServiceWorker(), HEAD_START_MS);
  const client = await Client.open(webDevice());
  // By these names the shells hand over links and what other apps want opened.
  Object.assign(globalThis, {
    handleOpenURL: (link: string, _hasLocation?: boolean, allowsWebSchemes?: boolean) =>
      client.links.openUrl(link, allowsWebSchemes),
    IntentHandler: (intent: { extras?: IntentExtras }) =>
      client.links.openIntent(intent.extras ?? {}),
  });
  const started = client.start();
  // Until then the page's own dots stand. What is shown then is shown at once, before whatever else
  // the browser has to do.
  await Promise.race([started, when(() => client.hasPage)]);
  flushSync(() => root.render(<ClientView client={client} />));
  await started;
}

start().catch((error: unknown) => {
  log.error("The client could not start", error);
  root.unmount();
  element.replaceChildren(...beginning);
  element.classList.add("has-failed");
});
