const lockNameOf = (streamName: string) => `orvane seen ${streamName}`;

/**
 * While this tab is visible, `isAnyTabVisible` returns true in all tabs that get messages from the same event
 * stream.
 */
export async function announceVisibility(streamName: string, signal: AbortSignal): Promise<void> {
  // Locks are not available on plain HTTP pages.
  const { locks } = navigator;
  while (locks && !signal.aborted) {
    await waitForVisibility(true, signal);
    await locks.request(lockNameOf(streamName), { mode: "shared" }, () =>
      waitForVisibility(false, signal),
    );
  }
}

/** Whether any tab that gets messages from this event stream is visible. */
export async function isAnyTabVisible(streamName: string): Promise<boolean> {
  if (!document.hidden) return true;
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return held.some(({ name }) => name === lockNameOf(streamName));
}

/**
 * Settles as soon as the page is visible, or hidden if `isVisible` is false. Also settles when the signal
 * aborts.
 */
export function waitForVisibility(isVisible: boolean, signal?: AbortSignal): Promise<void> {
  const settled = new AbortController();
  return new Promise((resolve) => {
    const check = () => {
      if (document.hidden === isVisible && !signal?.aborted) return;
      settled.abort();
      resolve();
    };
    document.addEventListener("visibilitychange", check, { signal: settled.signal });
    signal?.addEventListener("abort", check, { signal: settled.signal });
    check();
  });
}
