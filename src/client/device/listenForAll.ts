import { log } from "../../shared/core/log.ts";
import type { Listening } from "./Device.ts";
import { visibility } from "./seen.ts";
import { canTakeTurns } from "./turns.ts";

/**
 * Browsers open few lines to one server, and a stream keeps its line for itself: with one for each
 * tab, no other request would get through after a while. So one tab listens, and tells the others.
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

/** Such pages can show no notifications either, so a hidden one has nothing to listen for. */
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
