const IDLE_PATIENCE_MS = 1000;

/** Works once the page has nothing better to do. */
export function whenIdle(work: () => void): void {
  if ("requestIdleCallback" in globalThis) {
    requestIdleCallback(work, { timeout: IDLE_PATIENCE_MS });
  } else {
    work();
  }
}
