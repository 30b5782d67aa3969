import { log } from "../../shared/core/log.ts";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { openingOf } from "./copies/DashboardCopy.ts";
import { embedFiles } from "./copies/embedFiles.ts";
import { SavedDashboards } from "./page/SavedDashboards.ts";
import { OfflinePlace } from "./saving/OfflinePlace.ts";
import { entriesOf } from "./store/folders.ts";
import { OfflineStore } from "./store/OfflineStore.ts";

/** Dashboards on this device, which open without a server and for whoever holds it. */
export class Offline {
  readonly #app: App;
  readonly #store: OfflineStore;
  readonly saved: SavedDashboards;

  constructor(app: App) {
    this.#app = app;
    this.#store = new OfflineStore(app.device);
    this.saved = new SavedDashboards(app, this.#store);
  }

  /** Lets the user choose where the open dashboard is kept. */
  choosePlace(dashboard: Dashboard): OfflinePlace {
    return new OfflinePlace(this.#app, this.#store, dashboard);
  }

  /** Shows a dashboard that the address names by its `internalId`. */
  async open(internalId: string): Promise<void> {
    const { dashboards, pages, texts } = this.#app;
    const { signal } = pages.expect();
    let missing = texts.KMAN_DASHBOARD_NOT_FOUND;
    const stored = await this.#store.readDashboard(internalId).catch((error: unknown) => {
      log.error("An offline dashboard can't be read", error);
      missing = texts.OFFLINE_STORAGE_UNREADABLE;
      return undefined;
    });
    const entries = entriesOf((await this.#store.readFolders()) ?? []);
    if (signal.aborted) return;
    if (!stored) return pages.fail(missing);
    const entry = entries.find((each) => each.internalId === internalId);
    // Several copies of one dashboard are told apart by the names that their user gave them.
    const copy = { ...embedFiles(stored), ...(entry && { name: entry.savedName }) };
    dashboards.showCopy(copy, openingOf(copy, this.#app));
  }
}
