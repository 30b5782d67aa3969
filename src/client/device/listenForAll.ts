import { log } from "../../shared/core/log.ts";
import type { Listening } from "./Device.ts";
import { visibility } from "./seen.ts";
import { canTakeTurns } from "./turns.ts";

/**
 * Browsers open only a few connections to one server, and each event stream occupies one. If every tab had
 * its own stream, all other requests would soon be blocked. Therefore, one tab listens and passes the
 * messages on to the others.
 */
export async function listenForAll(
  { name, listen, hear }: Listening,
  signal: AbortSignal,
): Promise<void> {
  if (!(await canTakeTurns())) return listenWhileSeen(listen, hear, signal);
  const tabs = new BroadcastChannel(name);
  tabs.addEventListener("message", ({ data }) => hear(data));
  try {
    await navigator.locks.request(name, { signal }, async () => {
      for await (const message of listen(signal)) {
        tabs.postMessage(message);
        hear(message);
      }
    });
  } catch (error) {
    if (!signal.aborted) log.warn("The tabs can't take turns", error);
  } finally {
    tabs.close();
  }
}

/**
 * Pages that can't take turns can't show notifications either. Therefore, they only listen while they are
 * visible.
 */
async function listenWhileSeen(
  listen: Listening["listen"],
  hear: Listening["hear"],
  signal: AbortSignal,
): Promise<void> {
  await visibility(true, signal);
  const hidden = new AbortController();
  void visibility(false, signal).then(() => hidden.abort());
  for await (const message of listen(hidden.signal)) hear(message);
}
