import { searchFor } from "../../shared/core/fold.ts";
import { observeFields } from "../../shared/core/observeFields.ts";
import type { Texts } from "../../shared/text/texts.ts";
import { SearchHeader } from "../../shared/ui/headers/SearchHeader.ts";
import type { Answer } from "../connection/Connection.ts";

/** Something that a widget could have. Those with children only hold others. */
export interface TreeNode<Node> {
  readonly text: string;
  /** What the header says while its children show, if that is not its text. */
  readonly title?: string;
  /** The folders that hold what a search has found: each key may have a "City". */
  readonly place?: string;
  /** Stands before its text. */
  readonly icon?: string;
  /** Being chosen, it takes the place of its neighbour. */
  readonly isSingle?: boolean;
  readonly children?: readonly Node[];
}

interface Options<Node> {
  readonly content: "Measures" | "GroupBys";
  readonly title: string;
  readonly texts: Texts;
  /** Whether things can be added, and so searched for. */
  readonly canAdd: boolean;
  /** Asks for all that could be added. */
  readonly load: () => Promise<Answer<readonly Node[]>>;
  /** Whether the widget has it already. */
  readonly isChosen: (node: Node) => boolean;
  /** The user has tapped something that could be added. */
  readonly choose: (node: Node) => void;
  /** What a search finds in place of something that holds no others; undefined hides it. */
  readonly find?: (node: Node) => Node | undefined;
  /** A search that began in basic mode was cleared, or given up. */
  readonly onReturn?: () => void;
}

/**
 * What a widget has and, folder by folder, what it could have. At first there is the one list of
 * what it has; the advanced mode adds the other one.
 */
export class DialogLists<Node extends TreeNode<Node>> {
  readonly #options: Options<Node>;
  #loading: Promise<void> | undefined;
  readonly header: SearchHeader;
  viewMode: "basic" | "advanced" = "basic";
  tab: "available" | "selected" = "selected";
  /** Undefined until the server has told. */
  tree: readonly Node[] | undefined = undefined;
  /** Why there is no tree. */
  failure: string | undefined = undefined;
  /** The folders that lead to the one in view. */
  path: readonly Node[] = [];
  /** What a search has found, as long as it shows. */
  found: readonly Node[] | undefined = undefined;
  /** Where the last search began, until it is cleared. */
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

  /** A search has led from the basic mode to the advanced one. */
  get searchFromBasic(): boolean {
    return this.viewMode === "advanced" && this.searchedFrom?.viewMode === "basic";
  }

  /** A search is under way, or shows what it has found. */
  get isSearching(): boolean {
    return this.header.phase === "results" || this.found !== undefined;
  }

  /** Offers the advanced mode. */
  get hasModeControl(): boolean {
    return this.viewMode === "basic" && this.#options.canAdd && !this.header.showSearchResults;
  }

  /** Rows of the list of what could be added; undefined while it is not known. */
  get nodes(): readonly Node[] | undefined {
    return this.found ?? this.path.at(-1)?.children ?? this.tree;
  }

  get isLoading(): boolean {
    return this.tab === "available" && !this.nodes && this.failure === undefined;
  }

  /** Out of a folder, or of what a search has found. */
  get wayBack(): (() => void) | undefined {
    if (this.found) return this.leaveResults;
    const isInFolder = this.tab === "available" && this.path.length > 0 && !this.isSearching;
    return isInFolder ? this.goUp : undefined;
  }

  advancedControlTapped(): void {
    this.viewMode = "advanced";
    this.show("available");
  }

  show(tab: "available" | "selected"): void {
    this.tab = tab;
    this.#updateTitle();
    if (tab === "available") void this.load();
  }

  isChosen(node: Node): boolean {
    return this.#options.isChosen(node);
  }

  /** Opens a folder. What is no folder is chosen, or is so no longer. */
  tap(node: Node): void {
    // Several results can be chosen, one after the other.
    if (!this.found) this.disableSearch();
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

  /** From what a search has found to all that could be added. */
  leaveResults(): void {
    this.path = [];
    this.disableSearch();
  }

  /** Asks once, and after a failure whenever it is wanted again. */
  load(): Promise<void> {
    if (this.tree) return Promise.resolve();
    this.#loading ??= this.#load();
    return this.#loading;
  }

  /** Something else can be added from now on. Undefined if that has yet to be asked for. */
  take(tree: readonly Node[] | undefined): void {
    this.path = [];
    this.tree = tree;
    this.#updateTitle();
  }

  /** After a failure; a search that waited for the answer goes on. */
  retry(): Promise<void> {
    return this.isSearching ? this.#find(this.header.searchText) : this.load();
  }

  /** Leads out of the folder or the search, to what the widget has. False if that shows already. */
  returnToSelected(): boolean {
    if (this.tab === "selected" && !this.isSearching) return false;
    this.leaveResults();
    this.show("selected");
    return true;
  }

  /** Gives up a search that began in basic mode, and all that came of it. False if there is none. */
  cancelSearch(): boolean {
    if (!this.searchFromBasic) return false;
    this.header.clearSearch();
    return true;
  }

  /** Its results go, and the user stays where he or she is. */
  disableSearch(): void {
    this.header.phase = "idle";
    this.found = undefined;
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
    this.take(answer.data ?? []);
  }

  readonly #beginSearch = (): void => {
    const { found, viewMode, tab } = this;
    if (!found) this.searchedFrom = { viewMode, tab };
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
    // The user may have gone on meanwhile.
    const isWanted = this.header.phase === "results" && this.header.searchText === text;
    if (!isWanted || !this.tree) return;
    const { find = (node: Node) => node } = this.#options;
    const isFound = searchFor(text);
    this.found = leavesOf(this.tree).flatMap(({ node, place }) => {
      const leaf = find(node);
      return leaf && isFound(leaf.text) ? [{ ...leaf, place }] : [];
    });
  }

  readonly #endSearch = (): void => {
    const { found, searchedFrom, searchFromBasic } = this;
    this.found = undefined;
    this.searchedFrom = undefined;
    if (found || searchFromBasic) {
      this.path = [];
      Object.assign(this, searchedFrom);
    }
    this.#updateTitle();
    if (searchFromBasic) this.#options.onReturn?.();
  };

  /** While the results of a search show, the header names the search. */
  #updateTitle(): void {
    if (this.header.showSearchResults) return;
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
    // With collections, a dimension lies in a folder of its own name.
    const names = [...folders, node.text];
    const place = folders.filter((name, index) => name !== names[index + 1]);
    return [{ node, place: place.join(" / ") }];
  });
}
