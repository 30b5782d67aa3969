import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  type FolderPath,
  findNode,
  type ItemPath,
  isSamePath,
  isWithin,
  pathTo,
  searchNodes,
  type TreeNode,
} from "./tree.ts";

export type ViewId = "card" | "list";

interface Options {
  /** The folder that is open at first. */
  readonly path?: FolderPath;
  /** The item that is selected at first. */
  readonly selected?: ItemPath | undefined;
  readonly view?: ViewId;
  /** Called with each folder that is opened, even while the user looks for a destination. */
  readonly onPathChanged?: (path: FolderPath) => void;
}

/** The current folder in a tree, and the selected items. */
export class FolderBrowser<Node extends TreeNode<Node>> {
  path: FolderPath;
  /** The item that was selected last. It may be in any folder. */
  selected: ItemPath | undefined;
  /** The user can select several items, for example to delete all of them. */
  isMultiSelecting = false;
  marked: readonly ItemPath[] = [];
  searchText = "";
  /** While the user looks for a new folder for the selected items: the path that the list shows. */
  destination: FolderPath | undefined = undefined;
  isNamingFolder = false;
  /** The node whose settings are shown below the list. */
  contextPath: ItemPath | undefined = undefined;
  /** The list scrolls to this item. */
  revealed: ItemPath | undefined = undefined;
  view: ViewId;
  readonly #getTree: () => Node;
  readonly #onPathChanged: ((path: FolderPath) => void) | undefined;

  constructor(
    readTree: () => Node,
    { path = [], selected, view = "card", onPathChanged }: Options = {},
  ) {
    this.#getTree = readTree;
    this.#onPathChanged = onPathChanged;
    this.path = path;
    this.selected = selected;
    this.view = view;
    observeFields(this);
  }

  get rootName(): string {
    return this.#getTree().name || "root";
  }

  get isSearching(): boolean {
    return this.searchText !== "";
  }

  get shownPath(): FolderPath {
    return this.destination ?? this.path;
  }

  /** Empty during a search, because the results may be in any folder. */
  get breadcrumbs(): FolderPath {
    return this.isSearching ? [] : this.shownPath;
  }

  get nodes(): readonly Node[] {
    const tree = this.#getTree();
    if (this.isSearching) return searchNodes(tree, this.searchText);
    const children = findNode(tree, this.shownPath)?.children ?? [];
    return this.destination ? children.filter((node) => node.children) : children;
  }

  get selection(): readonly ItemPath[] {
    if (this.isMultiSelecting) return this.marked;
    return this.selected ? [this.selected] : [];
  }

  get contextNode(): Node | undefined {
    return this.contextPath && findNode(this.#getTree(), this.contextPath);
  }

  /** Selects a new item in the open folder, and scrolls to it. */
  reveal(path: ItemPath): void {
    // The search results may not contain the new item.
    this.search("");
    if (!this.isMultiSelecting) this.selected = path;
    this.revealed = path;
  }

  isSelected(node: Node): boolean {
    return this.selection.some((path) => isSamePath(path, pathTo(node)));
  }

  /** Opens a folder, and ends the search. */
  openFolder(path: FolderPath): void {
    if (this.destination) this.destination = path;
    else this.path = path;
    this.#resetList();
    this.searchText = "";
    this.#onPathChanged?.(path);
  }

  select(node: Node): void {
    const path = pathTo(node);
    if (!this.isMultiSelecting) this.selected = path;
    else if (!this.isSelected(node)) this.marked = [...this.marked, path];
    else this.marked = this.marked.filter((other) => !isSamePath(other, path));
  }

  toggleMultiSelecting(): void {
    this.isMultiSelecting = !this.isMultiSelecting;
    this.marked = [];
  }

  search(text: string): void {
    if (text === this.searchText) return;
    this.searchText = text;
    this.destination = undefined;
    this.#resetList();
  }

  /**
   * Call when items have been deleted or moved. Closes folders that no longer exist, and deselects the items.
   */
  forget(paths: readonly ItemPath[]): void {
    const open = paths.find((path) => isWithin(this.path, path));
    if (open) this.openFolder(open.slice(0, -1));
    const isGone = (selected: ItemPath) => paths.some((path) => isWithin(selected, path));
    if (this.selected && isGone(this.selected)) this.selected = undefined;
    const marked = this.marked.filter((path) => !isGone(path));
    if (this.marked.length > 0 && marked.length === 0) this.isMultiSelecting = false;
    this.marked = marked;
  }

  /** Returns the items that are dragged together with this one: all selected ones, if it is one of them. */
  listDraggedPaths(node: Node): readonly ItemPath[] {
    return this.isMultiSelecting && this.isSelected(node) ? this.marked : [pathTo(node)];
  }

  setNamingFolder(isNaming: boolean): void {
    this.isNamingFolder = isNaming;
  }

  startMoving(): void {
    this.searchText = "";
    this.isNamingFolder = false;
    this.contextPath = undefined;
    this.destination = [];
    this.#onPathChanged?.([]);
  }

  stopMoving(): void {
    this.destination = undefined;
  }

  showContext(node: Node): void {
    this.contextPath = pathTo(node);
  }

  setView(view: ViewId): void {
    this.view = view;
  }

  /** Deselects items that are no longer visible, unless the user is moving them. */
  #resetList(): void {
    this.isNamingFolder = false;
    this.contextPath = undefined;
    this.revealed = undefined;
    if (!this.destination) this.marked = [];
  }
}
