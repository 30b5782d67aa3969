import { observeFields } from "../../../shared/core/observeFields.ts";
import {
  type FolderPath,
  findNode,
  getNodePath,
  type ItemPath,
  isInFolder,
  isSamePath,
  searchNodes,
  type TreeNode,
} from "./tree.ts";

export type FolderLayout = "card" | "list";

interface Options {
  /** The folder that is open at first. */
  readonly path?: FolderPath;
  /** The item that is selected at first. */
  readonly selected?: ItemPath | undefined;
  readonly layout?: FolderLayout;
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
  multiSelection: readonly ItemPath[] = [];
  searchText = "";
  /** The path that the list shows while the user is looking for a folder to which items should be moved. */
  destination: FolderPath | undefined = undefined;
  isNamingFolder = false;
  /** The node whose settings are shown below the list. */
  settingsPath: ItemPath | undefined = undefined;
  /** The list scrolls to this item. */
  scrollTarget: ItemPath | undefined = undefined;
  layout: FolderLayout;
  readonly #getTree: () => Node;
  readonly #onPathChanged: ((path: FolderPath) => void) | undefined;

  constructor(
    getTree: () => Node,
    { path = [], selected, layout = "card", onPathChanged }: Options = {},
  ) {
    this.#getTree = getTree;
    this.#onPathChanged = onPathChanged;
    this.path = path;
    this.selected = selected;
    this.layout = layout;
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

  get shownNodes(): readonly Node[] {
    const tree = this.#getTree();
    if (this.isSearching) return searchNodes(tree, this.searchText);
    const children = findNode(tree, this.shownPath)?.children ?? [];
    return this.destination ? children.filter((node) => node.children) : children;
  }

  get selectedPaths(): readonly ItemPath[] {
    if (this.isMultiSelecting) return this.multiSelection;
    return this.selected ? [this.selected] : [];
  }

  get settingsNode(): Node | undefined {
    return this.settingsPath && findNode(this.#getTree(), this.settingsPath);
  }

  /** Selects a new item in the open folder, and scrolls to it. */
  selectAndScrollTo(path: ItemPath): void {
    // The search results may not contain the new item.
    this.search("");
    if (!this.isMultiSelecting) this.selected = path;
    this.scrollTarget = path;
  }

  isSelected(node: Node): boolean {
    return this.selectedPaths.some((path) => isSamePath(path, getNodePath(node)));
  }

  /** Opens a folder, and ends the search. */
  openFolder(path: FolderPath): void {
    if (this.destination) this.destination = path;
    else this.path = path;
    this.#resetListState();
    this.searchText = "";
    this.#onPathChanged?.(path);
  }

  selectOrDeselect(node: Node): void {
    const path = getNodePath(node);
    if (!this.isMultiSelecting) this.selected = path;
    else if (!this.isSelected(node)) this.multiSelection = [...this.multiSelection, path];
    else this.multiSelection = this.multiSelection.filter((other) => !isSamePath(other, path));
  }

  toggleMultiSelecting(): void {
    this.isMultiSelecting = !this.isMultiSelecting;
    this.multiSelection = [];
  }

  search(text: string): void {
    if (text === this.searchText) return;
    this.searchText = text;
    this.destination = undefined;
    this.#resetListState();
  }

  /**
   * Call when items have been deleted or moved. Closes folders that no longer exist, and deselects the items.
   */
  deselectRemoved(paths: readonly ItemPath[]): void {
    const open = paths.find((path) => isInFolder(this.path, path));
    if (open) this.openFolder(open.slice(0, -1));
    const isGone = (selected: ItemPath) => paths.some((path) => isInFolder(selected, path));
    if (this.selected && isGone(this.selected)) this.selected = undefined;
    const marked = this.multiSelection.filter((path) => !isGone(path));
    if (this.multiSelection.length > 0 && marked.length === 0) this.isMultiSelecting = false;
    this.multiSelection = marked;
  }

  /** Returns the items that are dragged together with this one: all selected ones, if it is one of them. */
  listDraggedPaths(node: Node): readonly ItemPath[] {
    return this.isMultiSelecting && this.isSelected(node)
      ? this.multiSelection
      : [getNodePath(node)];
  }

  setNewFolderFieldShown(isShown: boolean): void {
    this.isNamingFolder = isShown;
  }

  startSelectingDestination(): void {
    this.searchText = "";
    this.isNamingFolder = false;
    this.settingsPath = undefined;
    this.destination = [];
    this.#onPathChanged?.([]);
  }

  stopSelectingDestination(): void {
    this.destination = undefined;
  }

  showSettings(node: Node): void {
    this.settingsPath = getNodePath(node);
  }

  setLayout(layout: FolderLayout): void {
    this.layout = layout;
  }

  /** Deselects items that are no longer visible, unless the user is moving them. */
  #resetListState(): void {
    this.isNamingFolder = false;
    this.settingsPath = undefined;
    this.scrollTarget = undefined;
    if (!this.destination) this.multiSelection = [];
  }
}
