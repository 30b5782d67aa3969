import { log } from "../../shared/core/log.ts";
import type { SharedEventStream } from "./Device.ts";
import { canUseLocks } from "./tabLocks.ts";
import { waitForVisibility } from "./tabVisibility.ts";

/**
 * Browsers open only a few connections to one server, and each event stream occupies one. If every tab had
 * its own stream, all other requests would soon be blocked. Therefore, one tab listens and passes the
 * messages on to the others.
 */
export async function shareEventStream(
  { name, listen, onMessage }: SharedEventStream,
  signal: AbortSignal,
): Promise<void> {
  if (!(await canUseLocks())) return listenWhileVisible(listen, onMessage, signal);
  const tabs = new BroadcastChannel(name);
  tabs.addEventListener("message", ({ data }) => onMessage(data));
  try {
    await navigator.locks.request(name, { signal }, async () => {
      for await (const message of listen(signal)) {
        tabs.postMessage(message);
        onMessage(message);
      }
    });
  } catch (error) {
    if (!signal.aborted) log.warn("The tabs can't take turns", error);
  } finally {
    tabs.close();
  }
}

/** Without locks, each tab needs its own connection. Therefore, tabs only listen while they are visible. */
async function listenWhileVisible(
  listen: SharedEventStream["listen"],
  onMessage: SharedEventStream["onMessage"],
  signal: AbortSignal,
): Promise<void> {
  await waitForVisibility(true, signal);
  const hidden = new AbortController();
  void waitForVisibility(false, signal).then(() => hidden.abort());
  for await (const message of listen(hidden.signal)) onMessage(message);
}
