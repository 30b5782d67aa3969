import { asMeant } from "../../../shared/core/fold.ts";
import { Latest } from "../../../shared/core/Latest.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { readAmount, readFlag, readWord } from "../../../shared/core/readers.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import { checkName } from "../../../shared/ui/prompt/checkName.ts";
import { NamePrompt } from "../../../shared/ui/prompt/NamePrompt.ts";
import type { App } from "../../app/App.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { OfflinePlace } from "../../offline/saving/OfflinePlace.ts";
import { changeTree } from "../changes/changeTree.ts";
import { mayChange } from "../changes/rights.ts";
import { type Entry, readEntries, readListing } from "../entries/entries.ts";
import { describePath, encodePath, isRoot, normalPath, parentOf } from "../paths.ts";
import { addFolder } from "./addFolder.ts";
import { OverwriteQuestion } from "./OverwriteQuestion.ts";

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

type FolderAnswer = { readonly [name in keyof Folder | "folders" | "dashboards"]?: unknown };

interface SaveAnswer {
  readonly errorMessage?: string | null;
  readonly dashboardExists?: boolean;
  /** The server's question whether to replace it. */
  readonly message?: string;
  readonly id?: string;
  readonly path?: string;
  readonly name?: string;
  readonly isFavorite?: boolean;
}

/** Saves the open dashboard under another name, in a folder that the user looks for. */
export class SaveAs implements PanelPage {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  readonly #listing = new Latest();
  #saving: Promise<void> = Promise.resolve();
  /** The name that it begins with. */
  readonly #given: string;
  readonly name = "saveasdialog";
  readonly panel = new Panel(this);
  /** The last folder that the server has listed. */
  folder: Folder | undefined = undefined;
  /** Leads to the folder that is on show or, while another is on its way, to that. */
  path = "/";
  /** The paths of the folders from which the user has gone on into others, up to the one on show. */
  way: readonly string[] = [];
  /** Why the folder that was asked for can't be shown. */
  failure: string | undefined = undefined;
  isLoading = false;
  /** What was sent may be kept already: nobody is to give it up before the answer tells. */
  isSaving = false;
  /** Asks for the name of a new folder. */
  prompt: NamePrompt | undefined = undefined;
  question: OverwriteQuestion | undefined = undefined;
  /** The folders of this device, once the user has turned to them. */
  place: OfflinePlace | undefined = undefined;
  isOfflineMode = false;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#given = dashboard.description.name ?? "";
    observeFields(this);
    if (this.hasServerTab) void this.#listAbove(this.ownPath);
    else this.toggleTabs("offline");
  }

  /** The name that the dashboard is to get. Only its user gives it up, whatever closes the panel. */
  get text(): string {
    return this.#dashboard.newName ?? this.#given;
  }

  /** What is there already is replaced under the very name that it has. */
  get #newName(): string {
    const { entries = [] } = (this.isOfflineMode ? this.place : this.folder) ?? {};
    return entries.some(({ name }) => name === this.text) ? this.text : asMeant(this.text);
  }

  get isChanged(): boolean {
    return this.isSaving || this.text !== this.#given;
  }

  get onDismiss(): () => Promise<boolean> {
    return this.isSaving ? async () => false : this.#askToDiscard;
  }

  /** Out of the folders that the user has gone into, but not above the one where the panel opened. */
  get wayBack(): (() => void) | undefined {
    if (this.isSaving) return undefined;
    const { place } = this;
    if (this.isOfflineMode) return place?.folder && (() => void place.open());
    return this.way.length > 0 ? this.goBack : undefined;
  }

  /** Not everybody may save at the server. */
  get hasServerTab(): boolean {
    const { isAdvancedViewer } = this.#dashboard.description;
    return isAdvancedViewer === true && this.#app.features.hasFeature("supportsPrivateDashboards");
  }

  toggleTabs(mode: "offline" | "online"): void {
    this.isOfflineMode = mode === "offline";
    if (this.isOfflineMode) this.place = this.#app.offline.choosePlace(this.#dashboard);
    else if (!this.folder) void this.#listAbove(this.ownPath);
  }

  /** Where the open dashboard lies. */
  get ownPath(): string {
    return normalPath(this.#dashboard.description.path ?? "/");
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

  setText(text: string): void {
    this.#dashboard.newName = text;
    this.#dashboard.entry.rememberSoon();
  }

  cancel(): void {
    this.#dropName();
    this.panel.leave();
  }

  /** Goes into a folder, or takes over the name of a dashboard. */
  choose({ isFolder, name, path }: Entry): void {
    if (!isFolder) {
      this.setText(name);
      return;
    }
    // The answer is about the folder on show.
    if (this.isSaving) return;
    if (this.folder) this.way = [...this.way, this.folder.path];
    void this.list(path);
  }

  goBack(): void {
    if (this.isSaving) return;
    const before = this.way.at(-1);
    this.way = this.way.slice(0, -1);
    if (before) void this.list(before);
    else void this.#listAbove(this.path);
  }

  /** False where the server knows no such folder to save in. */
  async list(path: string): Promise<boolean> {
    this.isLoading = true;
    this.path = path;
    const { catalogue, connection } = this.#app;
    const renew = catalogue.changes.fromNow();
    const answer = await connection.requestData<FolderAnswer>(
      {
        resource: "dashboard",
        action: "list",
        path: encodePath(path),
        shortResponse: true,
        pathContainsType: true,
        isForSaving: true,
      },
      { inAddress: "GET", mask: false, signal: this.#listing.next(), isRepeatable: true },
    );
    if (!answer.ok && answer.reason === "replaced") return true;
    this.isLoading = false;
    this.failure = answer.ok ? undefined : answer.message;
    this.folder = this.#read(path, (answer.ok && answer.data) || {});
    this.path = this.folder.path;
    this.changeEntries(renew);
    return answer.ok ? this.folder.parentName !== undefined : answer.reason !== "server";
  }

  changeEntries(change: (entries: readonly Entry[]) => readonly Entry[]): void {
    if (this.folder) this.folder = { ...this.folder, entries: change(this.folder.entries) };
  }

  askForFolder(): void {
    const { texts } = this.#app;
    this.prompt = new NamePrompt(
      this.#app.messages,
      { kind: "dashboard", title: texts.IDS_BTN_NEW_FOLDER_N, submitText: texts.IDS_BTN_OK_O },
      (name) => this.#addFolder(name),
    );
  }

  /** Keeps the dashboard on this device, where any name will do. */
  async saveOffline(): Promise<void> {
    const { folder } = this.place ?? {};
    if (!folder || !this.place || this.isSaving) return;
    const name = this.#newName;
    if (await this.#waitFor(this.place.save(name))) this.#end(name, folder.folderName);
  }

  /** A name that is taken is only replaced after the user has agreed. */
  async save(overwriting?: { readonly carryOver: boolean }): Promise<void> {
    const { connection, mask, messages, texts } = this.#app;
    // Whoever has stopped waiting sees that it goes on.
    if (this.isSaving) return mask.during(() => this.#saving, texts.LOADING);
    const refusals = {
      forbidden: texts.DASHBOARD_INVALID_CHARACTERS,
      empty: texts.IDS_ERR_NAME_EMPTY,
    };
    const name = this.#newName;
    if (!checkName(name, refusals, messages)) return;
    const { parentName, isParentRoot = null, categoryId = null, type = null } = this.folder ?? {};
    if (!parentName) return void messages.alert("", texts.DASHBOARD_SAVE_MAKE_SELECTION);
    const saveParams = {
      name,
      categoryId,
      oldCategoryId: categoryId,
      isOverwrite: overwriting !== undefined,
      type,
      isSaveAs: true,
      parentName,
      isParentRoot,
      carryOverKMANData: overwriting?.carryOver ?? false,
    };
    const answer = await this.#waitFor(
      this.#dashboard.keep<SaveAnswer>(
        { action: "save", saveParams: JSON.stringify(saveParams) },
        { isFinal: true },
      ),
    );
    if (answer.ok && answer.data?.dashboardExists) {
      const { message = "" } = answer.data;
      // Who agrees is to replace what was asked about, and not what the name has become meanwhile.
      if (this.#newName !== name) return;
      this.question = new OverwriteQuestion(message, (carryOver) => void this.save({ carryOver }));
      return;
    }
    if (answer.ok) return this.#settle(name, answer.data ?? {});
    if (answer.reason !== "server") return connection.showFailure(answer);
    void messages.alert("", texts.DASHBOARD_SAVED_FAILURE);
  }

  readonly #askToDiscard = async (): Promise<boolean> => {
    const isGivenUp = await this.#app.messages.askToDiscard();
    if (isGivenUp) this.#dropName();
    return isGivenUp;
  };

  #dropName(): void {
    this.#dashboard.newName = undefined;
    this.#dashboard.remember();
  }

  async #waitFor<Result>(saving: Promise<Result>): Promise<Result> {
    this.#saving = saving.then(() => undefined);
    this.isSaving = true;
    try {
      return await saving;
    } finally {
      this.isSaving = false;
    }
  }

  #settle(wanted: string, answer: SaveAnswer): void {
    const { catalogue, messages } = this.#app;
    const { errorMessage, id, isFavorite, name, path } = answer;
    if (errorMessage) return void messages.alert("", errorMessage);
    this.#end(wanted, describePath(parentOf(path ?? this.folder?.path ?? "/")));
    // What the folder is decides who may edit it.
    const { categoryId, type } = this.folder ?? {};
    this.#dashboard.takeSaved({ id, name, path, categoryId, type });
    // It is the latest of those that the first page lists.
    catalogue.own.isOutdated = true;
    // The star tells of the new dashboard from now on.
    if (id && catalogue.own.isFavorite(id) !== isFavorite) void catalogue.own.load();
  }

  /** Says where the dashboard is now. */
  #end(name: string, folderName: string): void {
    const { messages, texts } = this.#app;
    messages.tell(format(texts.DASHBOARD_SAVED_IN, escapeMarkup(folderName)));
    // Who did not wait may be correcting it.
    if (this.#newName !== name) return;
    this.#dropName();
    this.panel.close();
  }

  /**
   * Lists the folder in which something lies. Above the folders of a kind of dashboards, such as
   * "/Private/Projects/", is the root, unless the server lists the kind as a folder, too.
   */
  async #listAbove(path: string): Promise<void> {
    const above = parentOf(path);
    if (!(await this.list(above)) && !isRoot(above) && isRoot(parentOf(above)))
      await this.list("/");
  }

  async #addFolder(name: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    const refusals = {
      forbidden: texts.FOLDER_INVALID_CHARACTERS,
      empty: texts.OFFLINE_FOLDER_NAME_REQUIRED,
    };
    if (!checkName(name, refusals, messages)) return false;
    if (this.isOfflineMode) return (await this.place?.addFolder(name)) === true;
    if (!this.folder) return false;
    const path = `${this.folder.path}${normalPath(name)}/`;
    const added = await changeTree(this.#app, { treeAction: "addfolder", path, id: null });
    if (!added) return false;
    // Its user may have gone on to another folder.
    if (!this.folder || !path.startsWith(this.folder.path)) return true;
    const { categoryId } = this.folder;
    const [folder] = readEntries(
      [{ name, path, categoryId, isFolder: true, type: added.updatedNode?.nodeType }],
      this.#app,
    );
    if (folder) this.changeEntries((entries) => addFolder(entries, folder));
    return true;
  }

  #read(path: string, answer: FolderAnswer): Folder {
    const { parentName, isParentRoot, categoryId, type } = answer;
    return {
      path: readWord(answer.path) ?? path,
      entries: readListing(answer, this.#app),
      parentName: readWord(parentName),
      isParentRoot: readFlag(isParentRoot),
      categoryId: readAmount(categoryId),
      type: readWord(type),
    };
  }
}
