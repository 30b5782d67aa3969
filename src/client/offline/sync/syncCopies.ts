import type { App } from "../../app/App.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { syncCopy } from "./syncCopy.ts";

/**
 * So many keep the line busy. With more, each would wait for the first answers of all others before
 * it is whole, and a line that breaks would leave nothing.
 */
const AT_ONCE = 5;

interface Synced {
  readonly failed: number;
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
  const outcomes: Awaited<ReturnType<typeof syncCopy>>[] = [];
  const work = async () => {
    while (!signal.aborted && app.session.isLoggedIn && !outcomes.includes("full")) {
      const id = waiting.shift();
      if (id === undefined) return;
      outcomes.push(await syncCopy(app, store, id, signal));
      tell(outcomes.length);
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, work));
  return {
    failed: outcomes.filter((outcome) => outcome !== "done").length,
    isFull: outcomes.includes("full"),
  };
}
