const lockOf = (line: string) => `orvane seen ${line}`;

/**
 * Lets the client's other tabs know for as long as this one is before the user. Those of other people or
 * data sets hear other alerts, and so have another line.
 */
export async function tellWhenSeen(line: string, signal: AbortSignal): Promise<void> {
  // Missing on plain http pages.
  const { locks } = navigator;
  while (locks && !signal.aborted) {
    await visibility(true, signal);
    await locks.request(lockOf(line), { mode: "shared" }, () => visibility(false, signal));
  }
}

/** Whether the user has the client before him or her, in whatever tab with this line. */
export async function isClientSeen(line: string): Promise<boolean> {
  if (!document.hidden) return true;
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return held.some(({ name }) => name === lockOf(line));
}

/** Settles once the page is seen, or no longer; at the latest with the signal. */
export function visibility(isSeen: boolean, signal?: AbortSignal): Promise<void> {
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
