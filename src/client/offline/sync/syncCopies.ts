import type { App } from "../../app/App.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { syncCopy } from "./syncCopy.ts";

/**
 * So many keep the line busy. With more, each would wait for the first answers of all others before
 * it is whole, and a line that breaks would leave nothing.
 */
const AT_ONCE = 5;

interface Synced {
  /** Those that keep their earlier figures, with what the server says of them. It can be nothing. */
  readonly refusals: ReadonlyMap<string, string>;
  /** The device has no more room, so the last ones were not tried. */
  readonly isFull: boolean;
}

/** Renews kept dashboards, each of which is kept as soon as it has come. `tell` hears how many are through. */
export async function syncCopies(
  app: App,
  store: OfflineStore,
  ids: readonly string[],
  signal: AbortSignal,
  tell: (count: number) => void,
): Promise<Synced> {
  const waiting = [...ids];
  const refusals = new Map<string, string>();
  let count = 0;
  let isFull = false;
  const work = async () => {
    while (!signal.aborted && app.session.isLoggedIn && !isFull) {
      const id = waiting.shift();
      if (id === undefined) return;
      const outcome = await syncCopy(app, store, id, signal);
      if (outcome === "full") isFull = true;
      else if (outcome !== "done") refusals.set(id, outcome.refusal);
      count += 1;
      tell(count);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return { refusals, isFull };
}
