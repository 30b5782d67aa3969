import { makeSearchFilter } from "../../../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../../../shared/core/observeFields.ts";
import { SearchHeader } from "../../../../shared/ui/headers/SearchHeader.ts";
import { NamePrompt } from "../../../../shared/ui/prompt/NamePrompt.ts";
import type { App } from "../../../app/App.ts";
import type { CollectionPages } from "../CollectionPages.ts";
import { type CollectionNode, PRIVATE_ID } from "./CollectionNode.ts";
import { deleteNode, renameNode } from "./changeNodes.ts";
import { TreeNavigation } from "./TreeNavigation.ts";

const MAX_RESULTS = 500;

interface NodeMenu {
  readonly node: CollectionNode;
  readonly target: Element;
}

/**
 * The state of the tab with the saved collections. The user opens folders or searches for a name, and selects
 * collections to apply.
 */
export class CollectionBrowser {
  readonly #app: App;
  readonly #pages: CollectionPages;
  readonly header: SearchHeader;
  readonly navigation: TreeNavigation;
  selected: readonly CollectionNode[] = [];
  /** Undefined if no search results are shown. */
  searchText: string | undefined = undefined;
  showsAllKeys = false;
  menu: NodeMenu | undefined = undefined;
  renamePrompt: NamePrompt | undefined = undefined;

  constructor(app: App, pages: CollectionPages) {
    this.#app = app;
    this.#pages = pages;
    this.header = new SearchHeader(() => app.texts, app.texts.IDS_CONTEXT_FILTER);
    this.header.hasSettings = false;
    this.navigation = new TreeNavigation(() => pages.tree.root);
    observeFields(this);
    this.header.events.on("searchentered", (_, text) => this.#startSearch(text));
    this.header.events.on("searchcleared", () => this.#endSearch());
  }

  /** In the order of the tree. Undefined if there is no search. */
  get searchResults(): readonly CollectionNode[] | undefined {
    if (this.searchText === undefined) return undefined;
    const isFound = makeSearchFilter(this.searchText);
    return this.#pages.tree.root.descendants
      .filter((node) => node.isCollection && isFound(node.text))
      .slice(0, MAX_RESULTS);
  }

  /** Opens the parent folder. Undefined during a search, because its results don't belong to a folder. */
  get backAction(): (() => void) | undefined {
    return this.navigation.isAtTop || this.searchText !== undefined ? undefined : this.goBack;
  }

  /** Call when the user opens the tab. Ends a search, and loads the collections if necessary. */
  async resetTab(): Promise<void> {
    const hadAll = this.showsAllKeys;
    this.showsAllKeys = false;
    if (this.#pages.tree.isEmpty || hadAll) await this.#pages.tree.load();
    this.#endSearch();
  }

  openNode(node: CollectionNode): void {
    this.navigation.openNode(node);
    this.#endSearch();
  }

  goBack(): void {
    this.navigation.goBack();
    this.#endSearch();
  }

  toggleSelected(node: CollectionNode): void {
    const isSelected = this.selected.includes(node);
    // Only one search result can be selected at a time.
    if (this.searchText !== undefined) this.selected = [node];
    else if (isSelected) this.selected = this.selected.filter((each) => each !== node);
    else this.selected = [...this.selected, node];
  }

  /** Loads the tree again, because other users may have changed it. The current folder stays open. */
  async refresh(): Promise<void> {
    const load = () => this.#pages.tree.load({ isRefresh: true, showsAllKeys: this.showsAllKeys });
    if (await this.navigation.reloadTree(load)) this.#resetAfterTreeChange();
  }

  async setShowsAllKeys(showsAllKeys: boolean): Promise<void> {
    this.showsAllKeys = showsAllKeys;
    if (!(await this.#pages.tree.load({ showsAllKeys }))) this.showsAllKeys = !showsAllKeys;
    this.#resetAfterTreeChange();
  }

  /** Returns false if the menu can't open, because it would be empty or because collections are selected. */
  openMenu(node: CollectionNode, target: Element): boolean {
    const { canDelete, canRename } = this.#pages.tree.rightsOf(node);
    const hasMenu = (canDelete || canRename) && this.selected.length === 0;
    if (hasMenu) this.menu = { node, target };
    return hasMenu;
  }

  closeMenu(): void {
    this.menu = undefined;
  }

  openRenamePrompt(node: CollectionNode): void {
    const { texts } = this.#app;
    this.closeMenu();
    this.renamePrompt = new NamePrompt(
      this.#app.messages,
      {
        kind: "collection",
        title: node.text,
        submitText: texts.IDS_BTN_RENAME_R,
        currentName: node.text,
      },
      (name) => renameNode(this.#app, this.#pages.tree, node, name),
    );
  }

  async deleteAfterConfirmation(node: CollectionNode): Promise<void> {
    this.closeMenu();
    const refusal = await deleteNode(this.#app, this.#pages.tree, node);
    if (!refusal) return;
    // The server also refuses if the folder or collection no longer exists, for example because another user
    // has deleted it. Then the tree is outdated.
    await this.refresh();
    void this.#app.messages.alert("", refusal);
  }

  addSelectedAsFilters(): Promise<void> {
    const { selected } = this;
    this.selected = [];
    return this.#pages.addCollectionFilters(
      selected.map((node) => this.#fieldsWithCategoryName(node)),
    );
  }

  /**
   * Adds the category to the name of the filter, as in "Ports [Head Office]". The collection keeps its own
   * name.
   */
  #fieldsWithCategoryName({ category, fields, text }: CollectionNode) {
    const { IDS_ST_COLL_PRIVATE } = this.#app.texts;
    const { categories = [] } = this.#app.session.response ?? {};
    const named = [{ id: PRIVATE_ID, name: IDS_ST_COLL_PRIVATE }, ...categories];
    const name = category?.text ?? named.find(({ id }) => id === fields.categoryId)?.name;
    return { ...fields, text: name ? `${text} [${name}]` : text };
  }

  /** Call when the tree was replaced. An open search stays open, and shows its results in the new tree. */
  #resetAfterTreeChange(): void {
    this.selected = [];
    if (!this.header.isSearchActive) this.#endSearch();
  }

  #startSearch(text: string): true {
    this.selected = [];
    this.searchText = text;
    return true;
  }

  #endSearch(): void {
    this.header.phase = "idle";
    this.header.title = this.navigation.currentNode.text || this.#app.texts.IDS_CONTEXT_FILTER;
    this.searchText = undefined;
    this.selected = [];
  }
}
