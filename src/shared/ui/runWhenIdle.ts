const IDLE_TIMEOUT_MS = 1000;

/** Calls a function when the browser is idle, or after a second at the latest. */
export function runWhenIdle(callback: () => void): void {
  if ("requestIdleCallback" in globalThis) {
    requestIdleCallback(callback, { timeout: IDLE_TIMEOUT_MS });
  } else {
    callback();
  }
}
