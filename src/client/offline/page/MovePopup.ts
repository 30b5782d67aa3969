import { normalizeInput } from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { shareRunningCall } from "../../../shared/core/shareRunningCall.ts";
import { uuid } from "../../../shared/core/uuid.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import type { App } from "../../app/App.ts";
import { entriesOf, moveEntries, type OfflineFolder } from "../store/folders.ts";
import type { OfflineCopies } from "./OfflineCopies.ts";

export const NEW_FOLDER = "newFolder";

/** Asks for the folder to which the selected dashboards will be moved. */
export class MovePopup implements PanelPage {
  readonly name = "movedashboardpopup";
  /** A tap beside the panel does nothing. */
  readonly changesOnDismiss = "wait";
  readonly isChanged = true;
  readonly panel = new Panel(this);
  readonly #app: App;
  readonly #copies: OfflineCopies;
  readonly #ids: ReadonlySet<string>;
  readonly folders: readonly OfflineFolder[];
  /** The id of a folder, or `NEW_FOLDER`. */
  selectedFolderId: string;
  newFolderName = "";

  constructor(
    app: App,
    copies: OfflineCopies,
    ids: ReadonlySet<string>,
    folders: readonly OfflineFolder[],
  ) {
    this.#app = app;
    this.#copies = copies;
    this.#ids = ids;
    this.folders = folders;
    this.selectedFolderId = folders[0]?.internalId ?? NEW_FOLDER;
    observeFields(this);
  }

  selectFolder(folderId: string): void {
    this.selectedFolderId = folderId;
  }

  setNewFolderName(name: string): void {
    this.newFolderName = name;
  }

  /**
   * Moves the dashboards. A second call during the first one does nothing. Otherwise, a double tap would
   * create the new folder, and then report that its name is taken.
   */
  readonly move = shareRunningCall(async () => {
    const { messages, texts } = this.#app;
    const isNew = this.selectedFolderId === NEW_FOLDER;
    const folderName = normalizeInput(this.newFolderName).trim();
    if (isNew && folderName === "") {
      return void messages.alert("", texts.OFFLINE_FOLDER_NAME_REQUIRED);
    }
    const targetId = isNew ? uuid() : this.selectedFolderId;
    let errorText = "";
    const isStored = await this.#copies.updateFolders((folders) => {
      if (isNew && folders.some((folder) => isSameName(folder, folderName))) {
        errorText = texts.OFFLINE_FOLDER_NAME_OVERWRITE;
        return undefined;
      }
      if (!isNew && !folders.some(({ internalId }) => internalId === targetId)) {
        errorText = texts.OFFLINE_FOLDER_GONE;
        return undefined;
      }
      const added = isNew ? [{ internalId: targetId, folderName, folderData: [] }] : [];
      const moved = moveEntries([...folders, ...added], this.#ids, targetId);
      if (hasUnmovedEntries(moved, this.#ids, targetId))
        errorText = texts.OFFLINE_DUPLICATE_NOTIFICATION;
      return { folders: moved };
    });
    if (isStored && ["", texts.OFFLINE_DUPLICATE_NOTIFICATION].includes(errorText)) {
      this.panel.close();
      await this.#copies.loadFolders();
    }
    if (errorText) void messages.alert("", errorText);
  });
}

function isSameName({ folderName }: OfflineFolder, name: string): boolean {
  return folderName.toLowerCase() === name.toLowerCase();
}

function hasUnmovedEntries(
  folders: readonly OfflineFolder[],
  ids: ReadonlySet<string>,
  targetId: string,
): boolean {
  const others = folders.filter(({ internalId }) => internalId !== targetId);
  return entriesOf(others).some(({ internalId }) => ids.has(internalId));
}
