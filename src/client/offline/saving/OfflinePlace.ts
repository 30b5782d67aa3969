import { Latest } from "../../../shared/core/Latest.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { uuid } from "../../../shared/core/uuid.ts";
import type { App } from "../../app/App.ts";
import type { Entry } from "../../catalogue/entries/entries.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import { listEntries, listFolders } from "../listings.ts";
import type { OfflineFolder } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { saveCopy } from "./saveCopy.ts";

/** Where on this device the open dashboard is to be saved: its folders, or one of them. */
export class OfflinePlace {
  readonly #app: App;
  readonly #store: OfflineStore;
  readonly #dashboard: Dashboard;
  readonly #reading = new Latest();
  folder: OfflineFolder | undefined = undefined;
  entries: readonly Entry[] = [];
  isLoading = true;
  /** The device did not tell what it keeps. */
  isUnreadable = false;

  constructor(app: App, store: OfflineStore, dashboard: Dashboard) {
    this.#app = app;
    this.#store = store;
    this.#dashboard = dashboard;
    observeFields(this);
    void this.open();
  }

  /** Lists one folder, or without an id all of them. */
  async open(folderId?: string): Promise<void> {
    const signal = this.#reading.next();
    const folders = await this.#store.readFolders();
    if (signal.aborted) return;
    const folder = folders?.find(({ internalId }) => internalId === folderId);
    const entries = folder ? await listEntries(this.#store, folder) : listFolders(folders ?? []);
    // Lists without pictures are faster: the user may have gone back already.
    if (signal.aborted) return;
    this.isUnreadable = folders === undefined;
    this.folder = folder;
    this.entries = entries;
    this.isLoading = false;
  }

  /** Goes into the new folder. False while its name can't be used. */
  async addFolder(folderName: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    const internalId = uuid();
    let isTaken = false;
    try {
      await this.#store.revise((folders) => {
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
    // Another tab may have made it since the folders were listed.
    await this.open(isTaken ? undefined : internalId);
    return !isTaken;
  }

  /** True once the dashboard is on the device. */
  async save(savedName: string): Promise<boolean> {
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
