import { makeSearchFilter } from "../../shared/core/normalizeForSearch.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { SearchHeader } from "../../shared/ui/headers/SearchHeader.ts";
import type { Answer } from "../connection/Connection.ts";

/** A measure or group-by that the user can add to a widget. With children, it is a folder. */
export interface TreeNode<Node> {
  readonly text: string;
  /** The title of the dialog while this folder is open. By default, that is the folder's text. */
  readonly title?: string;
  /**
   * Only in search results: the folders that contain the node, such as "Customer / Address". They distinguish
   * nodes with the same text.
   */
  readonly place?: string;
  readonly icon?: string;
  /** The user can select only one node of this list, such as a cube. */
  readonly isSingle?: boolean;
  readonly children?: readonly Node[];
}

interface Options<Node> {
  readonly content: "Measures" | "GroupBys";
  readonly title: string;
  readonly texts: Texts;
  /** Whether the user can add nodes, and therefore search for them. */
  readonly canAdd: boolean;
  readonly load: () => Promise<Answer<readonly Node[]>>;
  /** Whether the widget already has this node. */
  readonly isChosen: (node: Node) => boolean;
  /** Called when the user taps a node that isn't a folder. */
  readonly choose: (node: Node) => void;
  /** Converts a node to a search result. If this returns undefined, the search leaves out the node. */
  readonly find?: (node: Node) => Node | undefined;
  /** Called when the user has cleared or cancelled a search that started in basic mode. */
  readonly onReturn?: () => void;
}

/**
 * The lists in the dialogs for measures and group-bys. In basic mode, there is only a list of those that the
 * widget has. In advanced mode, a second list contains those that the user can add, in folders.
 */
export class DialogLists<Node extends TreeNode<Node>> {
  readonly #options: Options<Node>;
  #loading: Promise<void> | undefined;
  readonly header: SearchHeader;
  viewMode: "basic" | "advanced" = "basic";
  tab: "available" | "selected" = "selected";
  /** All nodes that the user can add. Undefined until they have loaded. */
  tree: readonly Node[] | undefined = undefined;
  /** The message if the tree could not be loaded. It can be empty. */
  failure: string | undefined = undefined;
  /** From the outermost folder to the open one. */
  path: readonly Node[] = [];
  /** Undefined while no search results are visible. */
  searchResults: readonly Node[] | undefined = undefined;
  /** The mode and tab in which the last search was started, until the search is cleared. */
  searchedFrom: Pick<DialogLists<Node>, "viewMode" | "tab"> | undefined = undefined;

  constructor(options: Options<Node>) {
    this.#options = options;
    const { canAdd, texts, title } = options;
    this.header = new SearchHeader(() => texts, title);
    this.header.placeholder = `${texts.SEARCH} ${title}`;
    this.header.allowSearch = canAdd;
    this.header.supportsSettings = false;
    observeFields(this);
    this.header.events.on("searchactivated", this.#beginSearch);
    this.header.events.on("searchentered", (_, text) => this.#search(text));
    this.header.events.on("searchcleared", this.#endSearch);
  }

  get title(): string {
    return this.#options.title;
  }

  get content(): string {
    return this.#options.content;
  }

  get hasTabs(): boolean {
    const isAtRoot = this.path.length === 0 && !this.isSearching;
    return this.viewMode === "advanced" && this.#options.canAdd && isAtRoot;
  }

  /** Whether a search has switched from basic to advanced mode. */
  get isSearchFromBasic(): boolean {
    return this.viewMode === "advanced" && this.searchedFrom?.viewMode === "basic";
  }

  /** Whether a search is running or its results are visible. */
  get isSearching(): boolean {
    return this.header.phase === "results" || this.searchResults !== undefined;
  }

  get hasModeControl(): boolean {
    return this.viewMode === "basic" && this.#options.canAdd && !this.header.isSearchActive;
  }

  /** Undefined until the nodes have loaded. */
  get nodes(): readonly Node[] | undefined {
    return this.searchResults ?? this.path.at(-1)?.children ?? this.tree;
  }

  get isLoading(): boolean {
    return this.tab === "available" && !this.nodes && this.failure === undefined;
  }

  /** Leaves the open folder or the results of a search. */
  get backAction(): (() => void) | undefined {
    if (this.searchResults) return this.leaveResults;
    const isInFolder = this.tab === "available" && this.path.length > 0 && !this.isSearching;
    return isInFolder ? this.goUp : undefined;
  }

  openAdvancedMode(): void {
    this.viewMode = "advanced";
    this.showTab("available");
  }

  showTab(tab: "available" | "selected"): void {
    this.tab = tab;
    this.#updateTitle();
    if (tab === "available") void this.load();
  }

  isChosen(node: Node): boolean {
    return this.#options.isChosen(node);
  }

  /** Opens a folder. Any other node is added to the widget, or removed if the widget has it. */
  tap(node: Node): void {
    // Search results stay visible, so that the user can choose several.
    if (!this.searchResults) this.closeSearch();
    if (!node.children) {
      this.#options.choose(node);
      return;
    }
    this.path = [...this.path, node];
    this.#updateTitle();
  }

  goUp(): void {
    this.path = this.path.slice(0, -1);
    this.#updateTitle();
  }

  /** Closes the results of a search, and shows all available nodes. */
  leaveResults(): void {
    this.path = [];
    this.closeSearch();
  }

  /** Loads the tree once. After a failure, the next call tries again. */
  load(): Promise<void> {
    if (this.tree) return Promise.resolve();
    this.#loading ??= this.#load();
    return this.#loading;
  }

  /** Replaces the tree. With undefined, the next call of `loadTree` loads it. */
  setTree(tree: readonly Node[] | undefined): void {
    this.path = [];
    this.tree = tree;
    this.#updateTitle();
  }

  /** Call after a failure. A search that was waiting for the tree continues. */
  retry(): Promise<void> {
    return this.isSearching ? this.#find(this.header.searchText) : this.load();
  }

  /** Leaves the folder or the search, and opens the tab "Selected". Returns false if it was already open. */
  returnToSelected(): boolean {
    if (this.tab === "selected" && !this.isSearching) return false;
    this.leaveResults();
    this.showTab("selected");
    return true;
  }

  /** Cancels a search that was started in basic mode. Returns false if there is none. */
  cancelSearch(): boolean {
    if (!this.isSearchFromBasic) return false;
    this.header.clearSearch();
    return true;
  }

  /** Closes the search and its results, but stays in the current mode and tab. */
  closeSearch(): void {
    this.header.phase = "idle";
    this.searchResults = undefined;
    this.#updateTitle();
  }

  async #load(): Promise<void> {
    this.failure = undefined;
    const answer = await this.#options.load();
    this.#loading = undefined;
    if (!answer.ok) {
      this.failure = answer.message;
      return;
    }
    this.setTree(answer.data ?? []);
  }

  readonly #beginSearch = (): void => {
    const { searchResults, viewMode, tab } = this;
    if (!searchResults) this.searchedFrom = { viewMode, tab };
  };

  #search(text: string): boolean {
    if (text === "") {
      this.header.clearSearch();
      return false;
    }
    void this.#find(text);
    return true;
  }

  async #find(text: string): Promise<void> {
    this.viewMode = "advanced";
    this.tab = "available";
    await this.load();
    // The user may have closed the search or started another one while the tree was loading.
    const isWanted = this.header.phase === "results" && this.header.searchText === text;
    if (!isWanted || !this.tree) return;
    const { find = (node: Node) => node } = this.#options;
    const isFound = makeSearchFilter(text);
    this.searchResults = leavesOf(this.tree).flatMap(({ node, place }) => {
      const leaf = find(node);
      return leaf && isFound(leaf.text) ? [{ ...leaf, place }] : [];
    });
  }

  readonly #endSearch = (): void => {
    const { searchResults, searchedFrom, isSearchFromBasic } = this;
    this.searchResults = undefined;
    this.searchedFrom = undefined;
    if (searchResults || isSearchFromBasic) {
      this.path = [];
      Object.assign(this, searchedFrom);
    }
    this.#updateTitle();
    if (isSearchFromBasic) this.#options.onReturn?.();
  };

  /** While search results are visible, the title is the searched text. */
  #updateTitle(): void {
    if (this.header.isSearchActive) return;
    const folder = this.tab === "available" ? this.path.at(-1) : undefined;
    this.header.title = folder?.title ?? folder?.text ?? this.title;
  }
}

interface Leaf<Node> {
  readonly node: Node;
  readonly place: string;
}

function leavesOf<Node extends TreeNode<Node>>(
  nodes: readonly Node[],
  folders: readonly string[] = [],
): readonly Leaf<Node>[] {
  return nodes.flatMap((node) => {
    if (node.children) return leavesOf(node.children, [...folders, node.text]);
    // A dimension with collections is in a folder of the same name, which is left out here.
    const names = [...folders, node.text];
    const place = folders.filter((name, index) => name !== names[index + 1]);
    return [{ node, place: place.join(" / ") }];
  });
}
