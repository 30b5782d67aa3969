import type { App } from "../../app/App.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { syncCopy } from "./syncCopy.ts";

/**
 * This many dashboards use the full speed of the connection. If more were synced at the same time, all would
 * finish later, and a lost connection would leave none complete.
 */
const MAX_PARALLEL_SYNCS = 5;

interface SyncResult {
  /**
   * The ids of the dashboards that keep their old figures, with the server's reasons. A reason may be empty.
   */
  readonly refusals: ReadonlyMap<string, string>;
  /** Whether the sync has stopped because the device is full. */
  readonly isDeviceFull: boolean;
}

/**
 * Loads new figures for dashboards on the device. Stores each dashboard as soon as it is complete, and then
 * calls `onProgress` with the number of finished ones.
 */
export async function syncCopies(
  app: App,
  store: OfflineStore,
  ids: readonly string[],
  signal: AbortSignal,
  onProgress: (count: number) => void,
): Promise<SyncResult> {
  const remainingIds = [...ids];
  const refusals = new Map<string, string>();
  let count = 0;
  let isDeviceFull = false;
  const syncNext = async () => {
    while (!signal.aborted && app.session.isLoggedIn && !isDeviceFull) {
      const id = remainingIds.shift();
      if (id === undefined) return;
      const outcome = await syncCopy(app, store, id, signal);
      if (outcome === "full") isDeviceFull = true;
      else if (outcome !== "done") refusals.set(id, outcome.refusal);
      count += 1;
      onProgress(count);
    }
  };
  await Promise.all(Array.from({ length: MAX_PARALLEL_SYNCS }, syncNext));
  return { refusals, isDeviceFull };
}
