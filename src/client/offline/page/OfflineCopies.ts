import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { log } from "../../../shared/core/log.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import type { App } from "../../app/App.ts";
import type { ViewMode } from "../../catalogue/Catalogue.ts";
import type { Entry } from "../../catalogue/entries/entries.ts";
import { readFolderEntries } from "../offlineEntries.ts";
import { type OfflineEntry, type OfflineFolder, removeEntries } from "../store/folders.ts";
import type { OfflineStore } from "../store/OfflineStore.ts";
import { syncCopies } from "../sync/syncCopies.ts";
import { MovePopup } from "./MovePopup.ts";

/** What the user wants to do with the dashboards that they are selecting. */
type Task = "move" | "delete" | "sync";

/** The state of the page that lists the dashboards on this device. It shows one folder at a time. */
export class OfflineCopies {
  readonly #app: App;
  readonly #store: OfflineStore;
  readonly #reading = new LatestRequest();
  readonly #syncing = new LatestRequest();
  folders: readonly OfflineFolder[] = [];
  /** The open folder. `entries` contains its dashboards for the list. */
  folder: OfflineFolder | undefined = undefined;
  entries: readonly Entry[] = [];
  /**
   * The id of the folder that the user has opened. Another browser tab may have deleted this folder since.
   */
  openedFolderId: string | undefined = undefined;
  isLoaded = false;
  isStoreUnreadable = false;
  viewMode: ViewMode = "grid";
  task: Task | undefined = undefined;
  selectedIds: ReadonlySet<string> = new Set();
  movePopup: MovePopup | undefined = undefined;

  constructor(app: App, store: OfflineStore) {
    this.#app = app;
    this.#store = store;
    observeFields(this);
  }

  /** Reads the folders again, because another browser tab may have changed them. */
  async loadFolders(): Promise<void> {
    this.stopSelecting();
    await this.#readCurrentFolder();
  }

  async openFolder(id: string | undefined): Promise<void> {
    this.openedFolderId = id;
    await this.loadFolders();
  }

  setViewMode(viewMode: ViewMode): void {
    this.viewMode = viewMode;
  }

  get backAction(): (() => void) | undefined {
    return this.task && this.stopSelecting;
  }

  startSelecting(task: Task): void {
    this.task = task;
    this.selectedIds = new Set();
  }

  /** Also cancels a running sync, so that the user doesn't have to wait for it on other pages. */
  stopSelecting(): void {
    this.#syncing.abort();
    this.task = undefined;
    this.selectedIds = new Set();
    this.movePopup?.panel.close();
  }

  selectAll(): void {
    this.selectedIds = new Set(this.entries.map(({ id }) => id));
  }

  /** Opens a dashboard, or selects and deselects it while the user is selecting dashboards. */
  openOrSelect({ id }: Entry): void {
    if (!this.task) {
      this.#app.routes.go(`offline-dashboard/${id}`);
      return;
    }
    const selectedIds = new Set(this.selectedIds);
    if (!selectedIds.delete(id)) selectedIds.add(id);
    this.selectedIds = selectedIds;
  }

  /** Moves, deletes or syncs the selected dashboards. */
  async runTaskOnSelection(): Promise<void> {
    const { selectedIds, folder, task } = this;
    if (!folder) return;
    if (task === "move") {
      const others = this.folders.filter((each) => each !== folder);
      this.movePopup = new MovePopup(this.#app, this, selectedIds, others);
    } else if (task === "sync") {
      await this.#sync(folder.folderData.filter(({ internalId }) => selectedIds.has(internalId)));
    } else if (task === "delete") {
      await this.#delete(selectedIds);
    }
  }

  /**
   * Does nothing if the folder isn't empty, because another browser tab may just have saved something in it.
   */
  async deleteEmptyFolder(): Promise<void> {
    const { folder } = this;
    if (!folder) return;
    const index = this.folders.indexOf(folder);
    const isGone = ({ internalId, folderData }: OfflineFolder) =>
      internalId === folder.internalId && folderData.length === 0;
    await this.updateFolders((folders) => ({ folders: folders.filter((each) => !isGone(each)) }));
    await this.openFolder(this.folders[index + 1]?.internalId);
  }

  /** Shows an error message and returns false if the device can't store the change. */
  async updateFolders(...change: Parameters<OfflineStore["updateFolders"]>): Promise<boolean> {
    try {
      await this.#store.updateFolders(...change);
      return true;
    } catch (error) {
      const { messages, texts } = this.#app;
      log.error("The offline folders could not be changed", error);
      void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
      return false;
    }
  }

  /** Asks the user first, because without a connection, deleted dashboards can't be saved again. */
  async #delete(ids: ReadonlySet<string>): Promise<void> {
    const { messages, texts } = this.#app;
    const names = this.entries.filter(({ id }) => ids.has(id)).map(({ name }) => name);
    const question = format(texts.CONFIRM_DELETE_NODE, escapeMarkup(names.join(", ")));
    if (!(await messages.confirm("", question))) return;
    await this.updateFolders((folders) => ({ folders: removeEntries(folders, ids) }));
    await this.loadFolders();
  }

  async #sync(entries: readonly OfflineEntry[]): Promise<void> {
    const { entrance, mask, messages, session, texts } = this.#app;
    // Start with the oldest figures. If the user cancels the sync, the next one then continues with the
    // others.
    const ids = entries
      .toSorted((one, other) => (one.savedAt ?? "").localeCompare(other.savedAt ?? ""))
      .map(({ internalId }) => internalId);
    const signal = this.#syncing.nextSignal();
    const showProgress = (count: number) =>
      mask.show(
        format(texts.OFFLINE_SYNC_PROGRESS, count, ids.length),
        () => void this.loadFolders(),
      );
    let hideMask = showProgress(0);
    signal.addEventListener("abort", () => hideMask());
    const { refusals, isDeviceFull } = await syncCopies(
      this.#app,
      this.#store,
      ids,
      signal,
      (count) => {
        if (signal.aborted) return;
        const hidePrevious = hideMask;
        hideMask = showProgress(count);
        hidePrevious();
      },
    );
    if (signal.aborted) return;
    hideMask();
    await this.loadFolders();
    if (!session.isLoggedIn) void entrance.guard.askHowToContinue();
    else if (isDeviceFull) void messages.alert("", texts.OFFLINE_STORAGE_FAILURE);
    else if (refusals.size > 0) {
      const summary = format(texts.OFFLINE_SYNC_FAILURE, refusals.size, ids.length);
      void messages.alert("", [summary, ...describeRefusals(entries, refusals)].join("<br><br>"));
    }
  }

  async #readCurrentFolder(): Promise<void> {
    const signal = this.#reading.nextSignal();
    const folders = await this.#store.readFolders();
    if (signal.aborted) return;
    const folder =
      folders?.find(({ internalId }) => internalId === this.openedFolderId) ?? folders?.[0];
    const entries = folder ? await readFolderEntries(this.#store, folder) : [];
    if (signal.aborted) return;
    this.isStoreUnreadable = folders === undefined;
    this.folder = folder;
    this.entries = entries;
    // If the device's store can't be read, the folders may still exist. Don't remove them from the page.
    if (!folders) return;
    this.folders = folders;
    this.openedFolderId = folder?.internalId;
    this.isLoaded = true;
  }
}

/** Returns the names of the dashboards that could not be synced, together with the server's reasons. */
function describeRefusals(
  entries: readonly OfflineEntry[],
  refusals: ReadonlyMap<string, string>,
): readonly string[] {
  return [...new Set(refusals.values())].map((refusal) => {
    const refused = entries.filter(({ internalId }) => refusals.get(internalId) === refusal);
    const names = escapeMarkup(refused.map(({ savedName }) => savedName).join(", "));
    return refusal ? `${names}: ${refusal}` : names;
  });
}
