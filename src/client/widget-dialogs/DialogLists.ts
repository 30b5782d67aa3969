import { makeSearchFilter } from "../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { SearchHeader } from "../../shared/ui/headers/SearchHeader.ts";
import type { Answer } from "../connection/Connection.ts";

/**
 * A measure or group-by that the user can add to a widget, or a folder of them. Only folders have children.
 */
export interface TreeNode<Node> {
  readonly text: string;
  /** The title of the dialog while this folder is open. By default, this is the `text` of the folder. */
  readonly title?: string;
  /**
   * The folders that contain this measure or group-by, such as "Customer / Address". Only set in search
   * results, where several can have the same text.
   */
  readonly folderPath?: string;
  readonly icon?: string;
  /** Whether the user can select only one item of this folder, as with cubes. */
  readonly isSingle?: boolean;
  readonly children?: readonly Node[];
}

interface Options<Node> {
  readonly nodeKind: "Measures" | "GroupBys";
  readonly title: string;
  readonly texts: Texts;
  /** Whether the user can add measures or group-bys, and therefore also search for them. */
  readonly canAdd: boolean;
  readonly loadAvailableNodes: () => Promise<Answer<readonly Node[]>>;
  /** Whether the widget already has this measure or group-by. */
  readonly isSelected: (node: Node) => boolean;
  /** Called when the user taps a measure or group-by, and not a folder. */
  readonly toggleNode: (node: Node) => void;
  /** Returns the search result for a measure or group-by. If undefined, the search leaves it out. */
  readonly toSearchResult?: (node: Node) => Node | undefined;
  /** Called when the user has cleared or cancelled a search that was started in basic mode. */
  readonly onBasicSearchEnded?: () => void;
}

/**
 * The lists in the dialogs for measures and group-bys. In basic mode, the user only sees the list of those
 * that the widget has. In advanced mode, a second list contains those that can be added, in folders.
 */
export class DialogLists<Node extends TreeNode<Node>> {
  readonly #options: Options<Node>;
  #runningLoad: Promise<void> | undefined;
  readonly header: SearchHeader;
  viewMode: "basic" | "advanced" = "basic";
  tab: "available" | "selected" = "selected";
  /** Everything that the user can add to the widget, in folders. Undefined until it has loaded. */
  availableNodes: readonly Node[] | undefined = undefined;
  /** The message if the measures or group-bys that the user can add could not be loaded. It can be empty. */
  failureMessage: string | undefined = undefined;
  /** The open folder and those around it, starting with the outermost one. */
  openFolders: readonly Node[] = [];
  /** Undefined while no search results are visible. */
  searchResults: readonly Node[] | undefined = undefined;
  /** The mode and tab to which the user returns when the search is cleared. */
  searchOrigin: Pick<DialogLists<Node>, "viewMode" | "tab"> | undefined = undefined;

  constructor(options: Options<Node>) {
    this.#options = options;
    const { canAdd, texts, title } = options;
    this.header = new SearchHeader(() => texts, title);
    this.header.placeholder = `${texts.SEARCH} ${title}`;
    this.header.canSearch = canAdd;
    this.header.hasSettings = false;
    observeFields(this);
    this.header.events.on("searchactivated", this.#rememberSearchOrigin);
    this.header.events.on("searchentered", (_, text) => this.#startSearch(text));
    this.header.events.on("searchcleared", this.#returnToSearchOrigin);
  }

  get title(): string {
    return this.#options.title;
  }

  get nodeKind(): string {
    return this.#options.nodeKind;
  }

  get hasTabs(): boolean {
    const isAtRoot = this.openFolders.length === 0 && !this.isSearching;
    return this.viewMode === "advanced" && this.#options.canAdd && isAtRoot;
  }

  /** Whether a search has switched from basic to advanced mode. */
  get isInAdvancedModeForSearch(): boolean {
    return this.viewMode === "advanced" && this.searchOrigin?.viewMode === "basic";
  }

  /** Whether a search is running or its results are visible. */
  get isSearching(): boolean {
    return this.header.phase === "results" || this.searchResults !== undefined;
  }

  get hasAdvancedModeButton(): boolean {
    return this.viewMode === "basic" && this.#options.canAdd && !this.header.isSearchActive;
  }

  /**
   * The nodes in the list of what the user can add: search results, the contents of the open folder, or all
   * folders. Undefined until they have loaded.
   */
  get visibleNodes(): readonly Node[] | undefined {
    return this.searchResults ?? this.openFolders.at(-1)?.children ?? this.availableNodes;
  }

  get isLoading(): boolean {
    return this.tab === "available" && !this.visibleNodes && this.failureMessage === undefined;
  }

  /** Leaves the search results or the open folder. Undefined if neither is visible. */
  get backAction(): (() => void) | undefined {
    if (this.searchResults) return this.showAllNodes;
    const isInFolder = this.tab === "available" && this.openFolders.length > 0 && !this.isSearching;
    return isInFolder ? this.leaveFolder : undefined;
  }

  openAdvancedMode(): void {
    this.viewMode = "advanced";
    this.showTab("available");
  }

  showTab(tab: "available" | "selected"): void {
    this.tab = tab;
    this.#updateTitle();
    if (tab === "available") void this.loadAvailableNodes();
  }

  isSelected(node: Node): boolean {
    return this.#options.isSelected(node);
  }

  /**
   * Opens a folder. A measure or group-by is added to the widget, or removed if the widget already has it.
   */
  openFolderOrToggleNode(node: Node): void {
    // Search results stay visible, so that the user can select several.
    if (!this.searchResults) this.closeSearch();
    if (!node.children) {
      this.#options.toggleNode(node);
      return;
    }
    this.openFolders = [...this.openFolders, node];
    this.#updateTitle();
  }

  leaveFolder(): void {
    this.openFolders = this.openFolders.slice(0, -1);
    this.#updateTitle();
  }

  /** Closes the search results, and shows the list of all folders. */
  showAllNodes(): void {
    this.openFolders = [];
    this.closeSearch();
  }

  /**
   * Loads everything that the user can add, unless this is already done. After a failure, the next call tries
   * again.
   */
  loadAvailableNodes(): Promise<void> {
    if (this.availableNodes) return Promise.resolve();
    this.#runningLoad ??= this.#requestAvailableNodes();
    return this.#runningLoad;
  }

  /** Replaces what the user can add. With undefined, the next call of `loadAvailableNodes` loads it again. */
  setAvailableNodes(nodes: readonly Node[] | undefined): void {
    this.openFolders = [];
    this.availableNodes = nodes;
    this.#updateTitle();
  }

  /**
   * Call when the user wants to try again after a failure. A search that was waiting for the list continues.
   */
  retryLoading(): Promise<void> {
    return this.isSearching
      ? this.#showSearchResults(this.header.searchText)
      : this.loadAvailableNodes();
  }

  /**
   * Leaves the open folder or the search, and opens the tab "Selected". Returns false if only this tab was
   * open.
   */
  returnToSelectedTab(): boolean {
    if (this.tab === "selected" && !this.isSearching) return false;
    this.showAllNodes();
    this.showTab("selected");
    return true;
  }

  /** Cancels a search that the user has started in basic mode. Returns false if there is none. */
  cancelBasicSearch(): boolean {
    if (!this.isInAdvancedModeForSearch) return false;
    this.header.clearSearch();
    return true;
  }

  /** Closes the search and its results, but stays in the current mode and tab. */
  closeSearch(): void {
    this.header.phase = "idle";
    this.searchResults = undefined;
    this.#updateTitle();
  }

  async #requestAvailableNodes(): Promise<void> {
    this.failureMessage = undefined;
    const answer = await this.#options.loadAvailableNodes();
    this.#runningLoad = undefined;
    if (!answer.ok) {
      this.failureMessage = answer.message;
      return;
    }
    this.setAvailableNodes(answer.data ?? []);
  }

  readonly #rememberSearchOrigin = (): void => {
    const { searchResults, viewMode, tab } = this;
    if (!searchResults) this.searchOrigin = { viewMode, tab };
  };

  #startSearch(text: string): boolean {
    if (text === "") {
      this.header.clearSearch();
      return false;
    }
    void this.#showSearchResults(text);
    return true;
  }

  async #showSearchResults(text: string): Promise<void> {
    this.viewMode = "advanced";
    this.tab = "available";
    await this.loadAvailableNodes();
    // While the list was loading, the user may have closed the search or started another one.
    const isCurrentSearch = this.header.phase === "results" && this.header.searchText === text;
    if (!isCurrentSearch || !this.availableNodes) return;
    const { toSearchResult = (node: Node) => node } = this.#options;
    const matchesSearch = makeSearchFilter(text);
    this.searchResults = listTreeLeaves(this.availableNodes).flatMap(({ node, folderPath }) => {
      const leaf = toSearchResult(node);
      return leaf && matchesSearch(leaf.text) ? [{ ...leaf, folderPath }] : [];
    });
  }

  readonly #returnToSearchOrigin = (): void => {
    const { searchResults, searchOrigin, isInAdvancedModeForSearch } = this;
    this.searchResults = undefined;
    this.searchOrigin = undefined;
    if (searchResults || isInAdvancedModeForSearch) {
      this.openFolders = [];
      Object.assign(this, searchOrigin);
    }
    this.#updateTitle();
    if (isInAdvancedModeForSearch) this.#options.onBasicSearchEnded?.();
  };

  /**
   * Shows the title of the open folder, or of the dialog. During a search, the title is the searched text,
   * and doesn't change.
   */
  #updateTitle(): void {
    if (this.header.isSearchActive) return;
    const folder = this.tab === "available" ? this.openFolders.at(-1) : undefined;
    this.header.title = folder?.title ?? folder?.text ?? this.title;
  }
}

interface Leaf<Node> {
  readonly node: Node;
  readonly folderPath: string;
}

function listTreeLeaves<Node extends TreeNode<Node>>(
  nodes: readonly Node[],
  folders: readonly string[] = [],
): readonly Leaf<Node>[] {
  return nodes.flatMap((node) => {
    if (node.children) return listTreeLeaves(node.children, [...folders, node.text]);
    // If a dimension has collections, it is in a folder of the same name. Leave out this folder.
    const names = [...folders, node.text];
    const distinctFolders = folders.filter((name, index) => name !== names[index + 1]);
    return [{ node, folderPath: distinctFolders.join(" / ") }];
  });
}
