import { log } from "../../shared/core/log.ts";

/** Has the browser keep the client's own files, so that it opens without a line. */
export async function startServiceWorker(): Promise<void> {
  try {
    // Missing on plain http pages.
    await navigator.serviceWorker?.register("service-worker.js");
  } catch (error) {
    log.warn("The browser does not keep the client", error);
  }
}
