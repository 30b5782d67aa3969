import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readAmount, readFlag, readWord } from "../../../shared/core/readers.ts";
import type { App } from "../../app/App.ts";
import { isRefusal } from "../../connection/Failure.ts";
import { changeTree } from "../changes/changeTree.ts";
import { mayChange } from "../changes/rights.ts";
import { type Entry, readEntries } from "../entries/entries.ts";
import { folderQuestion, isRoot, normalPath, parentOf } from "../paths.ts";
import { addFolder } from "./addFolder.ts";

/** A folder as the server describes it to whoever wants to save in it. */
interface Folder {
  readonly path: string;
  readonly entries: readonly Entry[];
  readonly parentName: string | undefined;
  readonly isParentRoot: boolean | undefined;
  readonly categoryId: number | undefined;
  /** As the server writes it: it goes back with what is saved. */
  readonly type: string | undefined;
}

/** Where at the server the open dashboard is to be saved, and the way there. */
export class ServerPlace {
  readonly #app: App;
  readonly #listing = new Latest();
  /** The last folder that the server has listed. */
  folder: Folder | undefined = undefined;
  /** Leads to the folder that is on show or, while another is on its way, to that. */
  path = "/";
  /** The paths of the folders from which the user has gone on into others, up to the one on show. */
  way: readonly string[] = [];
  /** Why the folder that was asked for can't be shown. */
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
   * Whether dashboards and folders can be added to the folder on show. One on its way counts as open, or
   * Cancel would lie where who knows the panel taps on Save.
   */
  get isOpenToUser(): boolean {
    if (this.isLoading) return !isRoot(this.path);
    if (!this.folder || isRoot(this.folder.path) || this.failure !== undefined) return false;
    const { categoryId, type = "" } = this.folder;
    return mayChange({ categoryId, type: type.toLowerCase() }, this.#app);
  }

  /** Goes on from the folder on show into another one. */
  enter(path: string): void {
    if (this.folder) this.way = [...this.way, this.folder.path];
    void this.open(path);
  }

  goBack(): void {
    const before = this.way.at(-1);
    this.way = this.way.slice(0, -1);
    if (before) void this.open(before);
    else void this.openAbove(this.path);
  }

  /** False where the server knows no such folder to save in. */
  async open(path: string): Promise<boolean> {
    this.isLoading = true;
    this.path = path;
    const answer = await this.#list(path);
    if (!answer.ok && answer.reason === "replaced") return true;
    this.isLoading = false;
    this.failure = answer.ok ? undefined : answer.message;
    const { data, entries = [] } = answer.ok ? answer : {};
    const { parentName, isParentRoot, categoryId, type } = data ?? {};
    this.folder = {
      path: readWord(data?.path) ?? path,
      entries,
      parentName: readWord(parentName),
      isParentRoot: readFlag(isParentRoot),
      categoryId: readAmount(categoryId),
      type: readWord(type),
    };
    this.path = this.folder.path;
    return answer.ok ? this.folder.parentName !== undefined : !isRefusal(answer);
  }

  #list(path: string) {
    return this.#app.catalogue.ask(
      { ...folderQuestion(path), isForSaving: true },
      { mask: false, signal: this.#listing.next(), isRepeatable: true },
    );
  }

  /** Something may have been added to the folder on show. Without an answer, that stays as it is. */
  async renew(): Promise<void> {
    if (!this.folder || this.isLoading) return;
    const { path } = this.folder;
    // Nothing is known yet of one that did not come.
    if (this.failure !== undefined) return void (await this.open(path));
    const answer = await this.#list(path);
    if (answer.ok) this.changeEntries(() => answer.entries);
  }

  /**
   * Lists the folder in which something lies. Above the folders of a kind of dashboards, such as
   * "/Private/Projects/", is the root, unless the server lists the kind as a folder, too.
   */
  async openAbove(path: string): Promise<void> {
    const above = parentOf(path);
    if (!(await this.open(above)) && !isRoot(above) && isRoot(parentOf(above)))
      await this.open("/");
  }

  changeEntries(change: (entries: readonly Entry[]) => readonly Entry[]): void {
    if (this.folder) this.folder = { ...this.folder, entries: change(this.folder.entries) };
  }

  /** False if the server does not add it. */
  async addFolder(name: string): Promise<boolean> {
    if (!this.folder) return false;
    const { path: above } = this.folder;
    const path = `${above}${normalPath(name)}/`;
    const added = await changeTree(this.#app, { treeAction: "addfolder", path, id: null });
    if (!added) return false;
    // Its user may have gone on to another folder.
    if (this.folder.path !== above) return true;
    const { categoryId } = this.folder;
    const [folder] = readEntries(
      [{ name, path, categoryId, isFolder: true, type: added.updatedNode?.nodeType }],
      this.#app,
    );
    if (folder) this.changeEntries((entries) => addFolder(entries, folder));
    return true;
  }
}
