import { LatestRequest } from "../../../shared/core/LatestRequest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readBoolean, readNumber, readTextOrNumber } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { isRefusal } from "../../connection/Failure.ts";
import { canEditEntries } from "../changes/canEditEntries.ts";
import { changeFolderTree } from "../changes/changeFolderTree.ts";
import { type Entry, readEntries } from "../entries/entries.ts";
import { encodeSpacesInPath, folderRequestFields, isRoot, parentPathOf } from "../paths.ts";
import { insertFolder } from "./insertFolder.ts";

/** A folder, with the fields that a request must contain to save a dashboard in it. */
interface Folder {
  readonly path: string;
  readonly entries: readonly Entry[];
  readonly parentName: string | undefined;
  readonly isParentRoot: boolean | undefined;
  readonly categoryId: number | undefined;
  /** For example, "published". It is sent back when a dashboard is saved in the folder. */
  readonly type: string | undefined;
}

/** Lets the user choose the server's folder in which the open dashboard will be saved. */
export class ServerFolderPicker {
  readonly #app: App;
  readonly #folderRequest = new LatestRequest();
  /** The last folder that has loaded. Undefined until the first one has loaded. */
  folder: Folder | undefined = undefined;
  /** The path of the open folder, or of the folder that is loading. */
  path = "/";
  /** The paths of the folders through which the user has gone, the last one at the end. */
  previousFolders: readonly string[] = [];
  /** The message if the folder could not be loaded. */
  failure: string | undefined = undefined;
  isLoading = false;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get entries(): readonly Entry[] {
    return this.folder?.entries ?? [];
  }

  /**
   * Whether the user may save in the open folder. Already true while the folder is loading, because the
   * "Save" button would move "Cancel" if it appeared later.
   */
  get canSaveHere(): boolean {
    if (this.isLoading) return !isRoot(this.path);
    if (!this.folder || isRoot(this.folder.path) || this.failure !== undefined) return false;
    const { categoryId, type = "" } = this.folder;
    return canEditEntries({ categoryId, type: type.toLowerCase() }, this.#app);
  }

  openSubfolder(path: string): void {
    if (this.folder) this.previousFolders = [...this.previousFolders, this.folder.path];
    void this.open(path);
  }

  openPreviousFolder(): void {
    const previousPath = this.previousFolders.at(-1);
    this.previousFolders = this.previousFolders.slice(0, -1);
    if (previousPath) void this.open(previousPath);
    else void this.openParentFolder(this.path);
  }

  /** Returns false if the server has no such folder, or if nothing can be saved in it. */
  async open(path: string): Promise<boolean> {
    this.isLoading = true;
    this.path = path;
    const answer = await this.#requestFolder(path);
    if (!answer.ok && answer.reason === "replaced") return true;
    this.isLoading = false;
    this.failure = answer.ok ? undefined : answer.message;
    const { data, entries = [] } = answer.ok ? answer : {};
    const { parentName, isParentRoot, categoryId, type } = data ?? {};
    this.folder = {
      path: readTextOrNumber(data?.path) ?? path,
      entries,
      parentName: readTextOrNumber(parentName),
      isParentRoot: readBoolean(isParentRoot),
      categoryId: readNumber(categoryId),
      type: readTextOrNumber(type),
    };
    this.path = this.folder.path;
    return answer.ok ? this.folder.parentName !== undefined : !isRefusal(answer);
  }

  #requestFolder(path: string) {
    return this.#app.catalogue.requestEntries(
      { ...folderRequestFields(path), isForSaving: true },
      { mask: false, signal: this.#folderRequest.nextSignal(), isRepeatable: true },
    );
  }

  /**
   * Reloads the current folder, because other users may have changed it. If that fails, the old entries stay.
   */
  async reloadFolder(): Promise<void> {
    if (!this.folder || this.isLoading) return;
    const { path } = this.folder;
    // After a failure, `parentName` and other fields of the folder are missing, too. Load the whole folder
    // again.
    if (this.failure !== undefined) return void (await this.open(path));
    const answer = await this.#requestFolder(path);
    if (answer.ok) this.changeEntries(() => answer.entries);
  }

  /**
   * Opens the folder that contains this path. Some servers have no folder for a type of dashboards, such as
   * "/Private/". Then, this opens the root.
   */
  async openParentFolder(path: string): Promise<void> {
    const parentPath = parentPathOf(path);
    if (!(await this.open(parentPath)) && !isRoot(parentPath) && isRoot(parentPathOf(parentPath)))
      await this.open("/");
  }

  changeEntries(change: (entries: readonly Entry[]) => readonly Entry[]): void {
    if (this.folder) this.folder = { ...this.folder, entries: change(this.folder.entries) };
  }

  /** Returns false if the server has refused the new folder. */
  async addFolder(name: string): Promise<boolean> {
    if (!this.folder) return false;
    const { path: parentPath } = this.folder;
    const path = `${parentPath}${encodeSpacesInPath(name)}/`;
    const added = await changeFolderTree(this.#app, { treeAction: "addfolder", path, id: null });
    if (!added) return false;
    // The user may have opened another folder during the request.
    if (this.folder.path !== parentPath) return true;
    const { categoryId } = this.folder;
    const [folder] = readEntries(
      [{ name, path, categoryId, isFolder: true, type: added.updatedNode?.nodeType }],
      this.#app,
    );
    if (folder) this.changeEntries((entries) => insertFolder(entries, folder));
    return true;
  }
}
