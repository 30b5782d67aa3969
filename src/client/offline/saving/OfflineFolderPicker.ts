import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { uuid } from "../../../shared/core/uuid.ts";
import type { App } from "../../app/App.ts";
import type { Entry } from "../../catalogue/entries/entries.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { foldersToEntries, readFolderEntries } from "../offlineEntries.ts";
import type { OfflineFolder } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { saveCopy } from "./saveCopy.ts";

/** Lets the user choose the folder on this device in which the open dashboard will be saved. */
export class OfflineFolderPicker {
  readonly #app: App;
  readonly #store: OfflineStore;
  readonly #dashboard: Dashboard;
  readonly #reading = new LatestRequest();
  folder: OfflineFolder | undefined = undefined;
  entries: readonly Entry[] = [];
  isLoading = true;
  isStoreUnreadable = false;

  constructor(app: App, store: OfflineStore, dashboard: Dashboard) {
    this.#app = app;
    this.#store = store;
    this.#dashboard = dashboard;
    observeFields(this);
    void this.open();
  }

  /** Shows the dashboards in a folder. Without an id, shows the list of all folders. */
  async open(folderId?: string): Promise<void> {
    const signal = this.#reading.nextSignal();
    const folders = await this.#store.readFolders();
    if (signal.aborted) return;
    const folder = folders?.find(({ internalId }) => internalId === folderId);
    const entries = folder
      ? await readFolderEntries(this.#store, folder)
      : foldersToEntries(folders ?? []);
    // While the folder was loading, the user may have returned to the list of folders, which loads faster.
    if (signal.aborted) return;
    this.isStoreUnreadable = folders === undefined;
    this.folder = folder;
    this.entries = entries;
    this.isLoading = false;
  }

  /** Creates a folder and opens it. Returns false if its name is taken, or if the device can't store it. */
  async addFolder(folderName: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    const internalId = uuid();
    let isTaken = false;
    try {
      await this.#store.updateFolders((folders) => {
        isTaken = folders.some((folder) => folder.folderName === folderName);
        const folder = { internalId, folderName, folderData: [] };
        return isTaken ? undefined : { folders: [...folders, folder] };
      });
    } catch (error) {
      log.error("The offline folder could not be kept", error);
      void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
      return false;
    }
    if (isTaken) void messages.alert("", texts.OFFLINE_FOLDER_NAME_OVERWRITE);
    // If another browser tab has created a folder with this name, the list of folders now contains it.
    await this.open(isTaken ? undefined : internalId);
    return !isTaken;
  }

  /** Returns true if the dashboard has been saved. */
  async saveDashboard(savedName: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    if (savedName === "") {
      void messages.alert("", texts.OFFLINE_NAME_REQUIRED);
      return false;
    }
    if (!this.folder) return false;
    const folderId = this.folder.internalId;
    return saveCopy(this.#app, this.#store, this.#dashboard, { folderId, savedName });
  }
}
