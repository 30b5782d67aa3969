import { normalizeNewName } from "../../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../../shared/core/observeFields.ts";
import { readBoolean, readNumber, readObject, readText } from "../../../../shared/core/readers.ts";
import type { PanelPage } from "../../../../shared/ui/panel/Panel.ts";
import { NamePrompt } from "../../../../shared/ui/prompt/NamePrompt.ts";
import { validateName } from "../../../../shared/ui/prompt/validateName.ts";
import type { App } from "../../../app/App.ts";
import { isRefusal } from "../../../connection/Failure.ts";
import type { FilterEditor } from "../../FilterEditor.ts";
import type { ValueBySelectionPart } from "../../selections.ts";
import type { CollectionPages } from "../CollectionPages.ts";
import type { DimensionMembers } from "../collectionFilters.ts";
import { CollectionNode, PRIVATE_ID, readNode } from "../tree/CollectionNode.ts";
import { TreeNavigation } from "../tree/TreeNavigation.ts";

const readAnswer = readObject({
  alreadyExists: readBoolean,
  message: readText,
  engineId: readNumber,
});

/** The page on which the user saves members as a collection, with a folder and a name. */
export class SaveCollection implements PanelPage {
  readonly name = "savecollectiondialog";
  /** Always true, because leaving the page loses the selected members until they are saved. */
  readonly isChanged = true;
  readonly #app: App;
  readonly #pages: CollectionPages;
  readonly #members: DimensionMembers;
  /** The filter in which the members were selected. */
  readonly #originalFilter: FilterEditor | undefined;
  readonly navigation: TreeNavigation;
  collectionName = "";
  appliesAfterSaving = false;
  folderPrompt: NamePrompt | undefined = undefined;

  constructor(app: App, pages: CollectionPages, members: DimensionMembers, origin?: FilterEditor) {
    this.#app = app;
    this.#pages = pages;
    this.#members = members;
    this.#originalFilter = origin;
    const emptyNode = new CollectionNode();
    const { keyId, dimId } = members;
    this.navigation = new TreeNavigation(
      () => pages.tree.findKeyOrDimension(keyId, dimId) ?? emptyNode,
    );
    // Start in the private category, where every user may save. Nothing can be saved above the categories.
    const privateCategory = this.navigation.root.children.find(
      ({ fields }) => fields.categoryId === PRIVATE_ID,
    );
    if (privateCategory) this.navigation.openNode(privateCategory);
    observeFields(this);
  }

  /**
   * Opens the parent folder. Undefined directly in a category, where the back gesture leaves the page
   * instead.
   */
  get backAction(): (() => void) | undefined {
    return this.navigation.path.length > 1 ? this.navigation.goBack : undefined;
  }

  get changesOnDismiss(): () => Promise<boolean> {
    return this.#app.messages.confirmDiscard;
  }

  /** The path of the current folder, such as "/Private/Stores/". */
  get title(): string {
    return `/${this.navigation.path.map(({ text }) => `${text}/`).join("")}`;
  }

  get canAddFolder(): boolean {
    return this.#pages.tree.rightsOf(this.navigation.currentNode).canAddFolder;
  }

  /** Collections can't be saved at the top level, which only contains categories. */
  get canSave(): boolean {
    return !this.navigation.isAtTop;
  }

  setCollectionName(name: string): void {
    this.collectionName = name;
  }

  setAppliesAfterSaving(applies: boolean): void {
    this.appliesAfterSaving = applies;
  }

  openNewFolderPrompt(): void {
    const { texts } = this.#app;
    this.folderPrompt = new NamePrompt(
      this.#app.messages,
      { kind: "collection", title: texts.IDS_DLG_TTL_NEW_FOLDER, submitText: texts.IDS_BTN_OK_O },
      this.addFolder,
    );
  }

  async addFolder(folderName: string): Promise<boolean> {
    const { messages, texts } = this.#app;
    const refusals = {
      forbidden: texts.FOLDER_INVALID_CHARACTERS,
      empty: texts.IDS_ERR_NAME_EMPTY,
    };
    if (!validateName(folderName, refusals, messages)) return false;
    const { currentNode } = this.navigation;
    const { keyId, dimId, categoryId, engineId = 0, type } = currentNode.fields;
    const parentFolderId = type === "category" ? 0 : engineId;
    const answer = await this.#pages.tree.sendRequest("addfolder", {
      folderName,
      keyDimension: { keyId, dimId },
      parentFolderId,
      categoryId,
    });
    if (!answer.ok) return false;
    const { message } = readAnswer(answer.data) ?? {};
    if (message) {
      // The folder may exist already, because another user has created it since the tree was loaded.
      await this.navigation.reloadTree(this.#pages.tree.reload);
      void messages.alert("", message);
      return false;
    }
    currentNode.addOrReplaceChild({
      type: "folder",
      ...readNode(answer.data),
      text: folderName,
      parentFolderId,
    });
    return true;
  }

  async save(): Promise<void> {
    const { messages, texts } = this.#app;
    if (this.collectionName.trim() === "") {
      await messages.alert("", texts.COLLECTION_NAME_REQUIRED);
      return;
    }
    await this.#sendCollection();
  }

  /** Saves the collection at the server. `replaced` is the existing collection that it overwrites. */
  async #sendCollection(replaced?: { readonly engineId?: number }): Promise<void> {
    const { connection, messages } = this.#app;
    const { currentNode } = this.navigation;
    const names = currentNode.children.map(({ text }) => text);
    const collectionName = normalizeNewName(names, this.collectionName);
    const { engineId: parentFolderId = 0, categoryId } = currentNode.fields;
    const { keyId, dimId, selection } = this.#members;
    const fieldsByPart: ValueBySelectionPart<object> = {
      members: {
        selections: selection.members.map(({ name, value }) => ({
          description: name,
          hostCode: value,
        })),
      },
      isExcluded: { isExclude: selection.isExcluded },
    };
    const selectionFields: object = Object.assign({}, ...Object.values(fieldsByPart));
    const answer = await this.#pages.tree.sendRequest(
      "addCollection",
      {
        collectionId: replaced?.engineId ?? null,
        collectionName,
        parentFolderId,
        categoryId,
        ...selectionFields,
        keyDimension: { keyId, dimId },
        isReplace: replaced !== undefined,
      },
      { parentFolderId },
    );
    if (!answer.ok) {
      connection.showFailure(answer);
      // Leave the page only if the server itself has refused the collection. After other failures, such as a
      // lost session or an error page of a proxy, the user can try again here.
      if (isRefusal(answer) && answer.data !== null)
        this.#pages.filterPanel.panel.showPreviousPage();
      return;
    }
    const { alreadyExists, message, ...existing } = readAnswer(answer.data) ?? {};
    if (alreadyExists) {
      const isSure = await messages.confirm("", message ?? "");
      if (isSure) await this.#sendCollection(existing);
    } else if (message) void messages.alert("", message);
    else {
      const place = { folderId: parentFolderId, leaf: true, children: [] };
      const saved = { ...currentNode.fields, ...place, type: "collection" };
      const { text = collectionName, ...fields } = readNode(answer.data) ?? {};
      await this.#applyCollectionOrClose(
        currentNode.addOrReplaceChild({ ...saved, ...fields, text, parentFolderId }),
      );
    }
  }

  async #applyCollectionOrClose({ fields }: CollectionNode): Promise<void> {
    const { panel } = this.#pages.filterPanel;
    if (this.appliesAfterSaving)
      await this.#pages.addCollectionFilters([fields], this.#originalFilter);
    else if (this.#originalFilter) panel.showPreviousPage();
    else panel.showFirstPage();
  }
}
