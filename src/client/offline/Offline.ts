import { log } from "../../shared/core/log.ts";
import type { App } from "../app/App.ts";
import type { Dashboard } from "../dashboard/Dashboard.ts";
import { initialStateOf } from "./copies/DashboardCopy.ts";
import { embedFiles } from "./copies/embedFiles.ts";
import { OfflineCopies } from "./page/OfflineCopies.ts";
import { OfflineFolderPicker } from "./saving/OfflineFolderPicker.ts";
import { entriesOf } from "./store/folders.ts";
import { OfflineStore } from "./store/OfflineStore.ts";

/**
 * The copies of dashboards on this device. Anyone who uses the device can open them, without a server or a
 * sign-in.
 */
export class Offline {
  readonly #app: App;
  readonly #store: OfflineStore;
  readonly copies: OfflineCopies;

  constructor(app: App) {
    this.#app = app;
    this.#store = new OfflineStore(app.device);
    this.copies = new OfflineCopies(app, this.#store);
  }

  /** Lets the user choose the folder in which a copy of the dashboard will be saved. */
  createFolderPicker(dashboard: Dashboard): OfflineFolderPicker {
    return new OfflineFolderPicker(this.#app, this.#store, dashboard);
  }

  async openCopy(internalId: string): Promise<void> {
    const { dashboards, pages, texts } = this.#app;
    const { signal } = pages.createPageRequestOptions();
    let errorMessage = texts.KMAN_DASHBOARD_NOT_FOUND;
    const stored = await this.#store.readDashboard(internalId).catch((error: unknown) => {
      log.error("An offline dashboard can't be read", error);
      errorMessage = texts.OFFLINE_STORAGE_UNREADABLE;
      return undefined;
    });
    const entries = entriesOf((await this.#store.readFolders()) ?? []);
    if (signal.aborted) return;
    if (!stored) return pages.showLoadingError(errorMessage);
    const entry = entries.find((each) => each.internalId === internalId);
    // The device may have several copies of the same dashboard, so the title is the name that the user has
    // given to this copy.
    const copy = { ...embedFiles(stored), ...(entry && { name: entry.savedName }) };
    dashboards.showOfflineCopy(copy, initialStateOf(copy, this.#app));
  }
}
