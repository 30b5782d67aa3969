import { log } from "../../shared/core/log.ts";

/** Makes the browser store the client's own files, so that the client opens without a connection. */
export async function startServiceWorker(): Promise<void> {
  try {
    // Service workers are not available on plain HTTP pages.
    const registration = await navigator.serviceWorker?.register("service-worker.js");
    // Browsers may delete the files and keep the service worker. After this message, it fetches missing files
    // again.
    registration?.active?.postMessage("keep");
  } catch (error) {
    log.warn("The browser does not keep the client", error);
  }
}
