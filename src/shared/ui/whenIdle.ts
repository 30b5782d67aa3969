const IDLE_TIMEOUT_MS = 1000;

/** Calls a function when the browser is idle, or after a second at the latest. */
export function whenIdle(work: () => void): void {
  if ("requestIdleCallback" in globalThis) {
    requestIdleCallback(work, { timeout: IDLE_TIMEOUT_MS });
  } else {
    work();
  }
}
