import { log } from "../../shared/core/log.ts";

/** Has the browser keep the client's own files, so that it opens without a line. */
export async function startServiceWorker(): Promise<void> {
  try {
    // Missing on plain http pages.
    const registration = await navigator.serviceWorker?.register("service-worker.js");
    // Browsers may throw the files away and leave their worker, which has them fetched anew.
    registration?.active?.postMessage("keep");
  } catch (error) {
    log.warn("The browser does not keep the client", error);
  }
}
