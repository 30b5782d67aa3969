const lockNameOf = (line: string) => `orvane seen ${line}`;

/**
 * While this tab is visible, `isAnyTabVisible` returns true in all tabs that get messages from the same event
 * stream.
 */
export async function announceVisibility(line: string, signal: AbortSignal): Promise<void> {
  // Locks are not available on plain HTTP pages.
  const { locks } = navigator;
  while (locks && !signal.aborted) {
    await waitForVisibility(true, signal);
    await locks.request(lockNameOf(line), { mode: "shared" }, () =>
      waitForVisibility(false, signal),
    );
  }
}

/** Whether any tab that gets messages from this event stream is visible. */
export async function isAnyTabVisible(line: string): Promise<boolean> {
  if (!document.hidden) return true;
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return held.some(({ name }) => name === lockNameOf(line));
}

/**
 * Settles as soon as the page is visible, or hidden if `isVisible` is false. Also settles when the signal
 * aborts.
 */
export function waitForVisibility(isSeen: boolean, signal?: AbortSignal): Promise<void> {
  const settled = new AbortController();
  return new Promise((resolve) => {
    const look = () => {
      if (document.hidden === isSeen && !signal?.aborted) return;
      settled.abort();
      resolve();
    };
    document.addEventListener("visibilitychange", look, { signal: settled.signal });
    signal?.addEventListener("abort", look, { signal: settled.signal });
    look();
  });
}
