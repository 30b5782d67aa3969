const LOCK = "orvane seen";

/** Lets the client's other tabs know for as long as this one is before the user. */
export async function tellWhenSeen(): Promise<void> {
  // Missing on plain http pages.
  const { locks } = navigator;
  while (locks) {
    await visibility(true);
    await locks.request(LOCK, { mode: "shared" }, () => visibility(false));
  }
}

/** Whether the user has the client before him or her, in whatever tab. */
export async function isClientSeen(): Promise<boolean> {
  if (!document.hidden) return true;
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  return held.some(({ name }) => name === LOCK);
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
