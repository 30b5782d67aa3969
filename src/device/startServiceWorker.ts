import { log } from "../core/log.ts";

/**
 * Has the browser keep the client's own files, so that it opens without a line. A version that has
 * arrived since the last start takes the place of the one that has just begun.
 */
export async function startServiceWorker(): Promise<void> {
  // Missing on plain http pages.
  const { serviceWorker } = navigator;
  if (!serviceWorker) return;
  try {
    serviceWorker.addEventListener("controllerchange", () => location.reload(), { once: true });
    const known = await serviceWorker.getRegistration();
    known?.waiting?.postMessage("start");
    await serviceWorker.register("service-worker.js");
  } catch (error) {
    log.warn("The browser does not keep the client", error);
  }
}
