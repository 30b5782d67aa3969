import { normalizeNewName } from "../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { Panel, type PanelPage } from "../../../shared/ui/panel/Panel.ts";
import { NamePrompt } from "../../../shared/ui/prompt/NamePrompt.ts";
import { validateName } from "../../../shared/ui/prompt/validateName.ts";
import type { App } from "../../app/App.ts";
import { isRefusal } from "../../connection/Failure.ts";
import type { Dashboard } from "../../dashboard/Dashboard.ts";
import type { OfflineFolderPicker } from "../../offline/saving/OfflineFolderPicker.ts";
import type { Entry } from "../entries/entries.ts";
import { encodeSpacesInPath, formatPath, parentPathOf } from "../paths.ts";
import { OverwriteQuestion } from "./OverwriteQuestion.ts";
import { ServerFolderPicker } from "./ServerFolderPicker.ts";

interface SaveAnswer {
  readonly errorMessage?: string | null;
  readonly dashboardExists?: boolean;
  /** If there is already a dashboard with this name: the question whether to replace it. */
  readonly message?: string;
  readonly id?: string;
  readonly path?: string;
  readonly name?: string;
  readonly isFavorite?: boolean;
}

/** The panel in which the user saves the open dashboard under another name. */
export class SaveAs implements PanelPage {
  readonly #app: App;
  readonly #dashboard: Dashboard;
  #runningSave: Promise<void> = Promise.resolve();
  /** The name that the dashboard had when the panel opened. */
  readonly #originalName: string;
  readonly name = "saveasdialog";
  readonly panel = new Panel(this);
  /**
   * While this is true, the user can't close the panel, because the server may already have saved the
   * dashboard.
   */
  isSaving = false;
  newFolderPrompt: NamePrompt | undefined = undefined;
  overwriteQuestion: OverwriteQuestion | undefined = undefined;
  readonly serverPicker: ServerFolderPicker;
  /** The folders on this device. Undefined until the user has opened the offline tab. */
  offlinePicker: OfflineFolderPicker | undefined = undefined;
  isOfflineTabOpen = false;

  constructor(app: App, dashboard: Dashboard) {
    this.#app = app;
    this.#dashboard = dashboard;
    this.#originalName = dashboard.description.name ?? "";
    this.serverPicker = new ServerFolderPicker(app);
    observeFields(this);
    this.showTab(this.hasServerTab ? "online" : "offline");
  }

  /**
   * The text in the name field. The dashboard stores it, so that it is still there after a lost session has
   * closed the panel.
   */
  get newDashboardName(): string {
    return this.#dashboard.newName ?? this.#originalName;
  }

  get #visibleFolderPicker(): ServerFolderPicker | OfflineFolderPicker | undefined {
    return this.isOfflineTabOpen ? this.offlinePicker : this.serverPicker;
  }

  get #nameToSave(): string {
    const { entries = [] } = this.#visibleFolderPicker ?? {};
    const names = entries.map(({ name }) => name);
    return normalizeNewName(names, this.newDashboardName);
  }

  get isChanged(): boolean {
    return this.isSaving || this.newDashboardName !== this.#originalName;
  }

  get changesOnDismiss(): () => Promise<boolean> {
    return this.isSaving ? async () => false : this.#askToDiscard;
  }

  /**
   * Returns to the previous folder that the user has opened. Undefined if there is none: then, the back
   * button closes the panel.
   */
  get backAction(): (() => void) | undefined {
    if (this.isSaving) return undefined;
    const { offlinePicker, serverPicker } = this;
    if (this.isOfflineTabOpen) return offlinePicker?.folder && (() => void offlinePicker.open());
    return serverPicker.previousFolders.length > 0 ? serverPicker.openPreviousFolder : undefined;
  }

  /** Whether the user may save dashboards at the server. */
  get hasServerTab(): boolean {
    const { isAdvancedViewer } = this.#dashboard.description;
    return isAdvancedViewer === true && this.#app.features.hasFeature("supportsPrivateDashboards");
  }

  showTab(mode: "offline" | "online"): void {
    this.isOfflineTabOpen = mode === "offline";
    if (this.isOfflineTabOpen)
      this.offlinePicker = this.#app.offline.createFolderPicker(this.#dashboard);
    else if (!this.serverPicker.folder) void this.serverPicker.openParentFolder(this.dashboardPath);
  }

  get dashboardPath(): string {
    return encodeSpacesInPath(this.#dashboard.description.path ?? "/");
  }

  setNewDashboardName(text: string): void {
    this.#dashboard.newName = text;
    this.#dashboard.historyEntry.saveSoon();
  }

  cancel(): void {
    this.#discardNewName();
    this.panel.discardAndClose();
  }

  openFolderOrUseName({ isFolder, name, path }: Entry): void {
    if (!isFolder) this.setNewDashboardName(name);
    // Stay in the current folder while the dashboard is being saved there.
    else if (!this.isSaving) this.serverPicker.openSubfolder(path);
  }

  /** Opens the menu of a folder or dashboard after a long press. Returns false if the menu would be empty. */
  tryOpenEntryMenu(entry: Entry, element: Element): boolean {
    return this.#app.catalogue.entryActions.tryOpenMenu(entry, element);
  }

  openPreviousFolder(): void {
    if (!this.isSaving) this.serverPicker.openPreviousFolder();
  }

  openNewFolderPrompt(): void {
    const { texts } = this.#app;
    this.newFolderPrompt = new NamePrompt(
      this.#app.messages,
      { kind: "dashboard", title: texts.IDS_BTN_NEW_FOLDER_N, submitText: texts.IDS_BTN_OK_O },
      (name) => this.#addFolder(name),
    );
  }

  /** Saves the dashboard on this device. Its name may contain characters that the server would refuse. */
  async saveOnDevice(): Promise<void> {
    const { folder } = this.offlinePicker ?? {};
    if (!folder || !this.offlinePicker || this.isSaving) return;
    const name = this.#nameToSave;
    if (await this.#trackSaving(this.offlinePicker.saveDashboard(name)))
      this.#finishSaving(name, folder.folderName);
  }

  /**
   * Saves the dashboard at the server. If the name is taken, asks the user whether to replace the other
   * dashboard, and then saves again with `overwriteOptions`.
   */
  async saveAtServer(overwriteOptions?: { readonly carryOverNotes: boolean }): Promise<void> {
    const { catalogue, connection, mask, messages, texts } = this.#app;
    // A dashboard is still being saved, but the user has closed the mask and taps "Save" again. Show the mask
    // again instead of saving twice.
    if (this.isSaving) return mask.runCancellable(() => this.#runningSave, texts.LOADING);
    const refusals = {
      forbidden: texts.DASHBOARD_INVALID_CHARACTERS,
      empty: texts.IDS_ERR_NAME_EMPTY,
    };
    const name = this.#nameToSave;
    if (!validateName(name, refusals, messages)) return;
    const { folder } = this.serverPicker;
    const { parentName, isParentRoot = null, categoryId = null, type = null } = folder ?? {};
    if (!parentName) return void messages.alert("", texts.DASHBOARD_SAVE_MAKE_SELECTION);
    const saveParams = {
      name,
      categoryId,
      oldCategoryId: categoryId,
      isOverwrite: overwriteOptions !== undefined,
      type,
      isSaveAs: true,
      parentName,
      isParentRoot,
      carryOverKMANData: overwriteOptions?.carryOverNotes ?? false,
    };
    const answer = await this.#trackSaving(
      this.#dashboard.saveOrShare<SaveAnswer>(
        { action: "save", saveParams: JSON.stringify(saveParams) },
        { isIrreversible: true },
      ),
    );
    if (answer.ok && answer.data?.dashboardExists) {
      const { message = "" } = answer.data;
      // The user has closed the panel, which would ask whether to replace the other dashboard.
      if (!this.panel.isOpen) return void messages.alert("", texts.DASHBOARD_SAVED_FAILURE);
      // Don't ask about the old name if the user has changed it during the request.
      if (this.#nameToSave !== name) return;
      this.overwriteQuestion = new OverwriteQuestion(
        message,
        (carryOverNotes) => void this.saveAtServer({ carryOverNotes }),
      );
      return;
    }
    if (answer.ok) return this.#applySaveAnswer(name, answer.data ?? {});
    // Without a clear refusal, the server may have saved the dashboard. Reload the lists, and don't show the
    // message that rights may be missing.
    if (!isRefusal(answer)) {
      void catalogue.reloadVisibleLists();
      return connection.showFailure(answer);
    }
    void messages.alert("", texts.DASHBOARD_SAVED_FAILURE);
  }

  readonly #askToDiscard = async (): Promise<boolean> => {
    const isDiscarded = await this.#app.messages.confirmDiscard();
    if (isDiscarded) this.#discardNewName();
    return isDiscarded;
  };

  #discardNewName(): void {
    this.#dashboard.newName = undefined;
    this.#dashboard.saveToHistory();
  }

  async #trackSaving<Result>(saving: Promise<Result>): Promise<Result> {
    this.#runningSave = saving.then(() => undefined);
    this.isSaving = true;
    try {
      return await saving;
    } finally {
      this.isSaving = false;
    }
  }

  #applySaveAnswer(requestedName: string, answer: SaveAnswer): void {
    const { catalogue, messages } = this.#app;
    const { errorMessage, id, isFavorite, name, path } = answer;
    const { folder } = this.serverPicker;
    if (errorMessage) return void messages.alert("", errorMessage);
    this.#finishSaving(requestedName, formatPath(parentPathOf(path ?? folder?.path ?? "/")));
    // The category and type of the folder decide who may edit the dashboard.
    const { categoryId, type } = folder ?? {};
    this.#dashboard.recordSave({ id, name, path, categoryId, type });
    // The list on the home page must be reloaded, because it starts with the dashboard that was saved last.
    catalogue.userDashboards.isOutdated = true;
    // The star in the toolbar now shows whether the saved dashboard is a favourite. Reload the favourites if
    // the answer contradicts them.
    if (id && catalogue.userDashboards.isFavorite(id) !== isFavorite)
      void catalogue.userDashboards.load();
  }

  /** Tells the user where the dashboard was saved, and closes the panel. */
  #finishSaving(name: string, folderName: string): void {
    const { messages, texts } = this.#app;
    messages.showBottomToast(format(texts.DASHBOARD_SAVED_IN, escapeMarkup(folderName)));
    // Keep the panel open if the user has changed the name during the request.
    if (this.#nameToSave !== name) return;
    this.#discardNewName();
    this.panel.close();
  }

  async #addFolder(name: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    const refusals = {
      forbidden: texts.FOLDER_INVALID_CHARACTERS,
      empty: texts.OFFLINE_FOLDER_NAME_REQUIRED,
    };
    if (!validateName(name, refusals, messages)) return false;
    return (await this.#visibleFolderPicker?.addFolder(name)) === true;
  }
}
