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
  /** Selected from the start. */
  readonly selected?: ItemPath | undefined;
  readonly view?: ViewId;
  /** Learns of each folder that is opened, also while a place for moved items is looked for. */
  readonly onPathChanged?: (path: FolderPath) => void;
}

/** Where somebody is in a tree of folders, and what is selected there. */
export class FolderBrowser<Node extends TreeNode<Node>> {
  /** The open folder. */
  path: FolderPath;
  /** What has been chosen last, in whatever folder. */
  selected: ItemPath | undefined;
  /** Several can be chosen, to do something with them all. */
  isMultiSelecting = false;
  marked: readonly ItemPath[] = [];
  searchText = "";
  /** The folder on show while a place for the selected items is looked for. */
  destination: FolderPath | undefined = undefined;
  isNamingFolder = false;
  /** The node whose settings stand below the list. */
  contextPath: ItemPath | undefined = undefined;
  /** Is to be in view, whatever lies before it. */
  revealed: ItemPath | undefined = undefined;
  view: ViewId;
  readonly #readTree: () => Node;
  readonly #onPathChanged: ((path: FolderPath) => void) | undefined;

  constructor(
    readTree: () => Node,
    { path = [], selected, view = "card", onPathChanged }: Options = {},
  ) {
    this.#readTree = readTree;
    this.#onPathChanged = onPathChanged;
    this.path = path;
    this.selected = selected;
    this.view = view;
    observeFields(this);
  }

  get rootName(): string {
    return this.#readTree().name || "root";
  }

  get isSearching(): boolean {
    return this.searchText !== "";
  }

  /** Of the folder on show. */
  get shownPath(): FolderPath {
    return this.destination ?? this.path;
  }

  /** What was found may lie anywhere. */
  get breadcrumbs(): FolderPath {
    return this.isSearching ? [] : this.shownPath;
  }

  get nodes(): readonly Node[] {
    const tree = this.#readTree();
    if (this.isSearching) return searchNodes(tree, this.searchText);
    const children = findNode(tree, this.shownPath)?.children ?? [];
    return this.destination ? children.filter((node) => node.children) : children;
  }

  get selection(): readonly ItemPath[] {
    if (this.isMultiSelecting) return this.marked;
    return this.selected ? [this.selected] : [];
  }

  get contextNode(): Node | undefined {
    return this.contextPath && findNode(this.#readTree(), this.contextPath);
  }

  /** Selects what is new in the open folder, and brings it into view. */
  reveal(path: ItemPath): void {
    // It may not be among what was found.
    this.search("");
    if (!this.isMultiSelecting) this.selected = path;
    this.revealed = path;
  }

  isSelected(node: Node): boolean {
    return this.selection.some((path) => isSamePath(path, pathTo(node)));
  }

  /** A folder that was found is opened in its place, and the search has done its work. */
  openFolder(path: FolderPath): void {
    if (this.destination) this.destination = path;
    else this.path = path;
    this.#leaveList();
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
    this.#leaveList();
  }

  /** What is gone can't be chosen any more, nor stay open. With the last of several, their choice is over. */
  forget(paths: readonly ItemPath[]): void {
    const open = paths.find((path) => isWithin(this.path, path));
    if (open) this.openFolder(open.slice(0, -1));
    const isGone = (selected: ItemPath) => paths.some((path) => isWithin(selected, path));
    if (this.selected && isGone(this.selected)) this.selected = undefined;
    const marked = this.marked.filter((path) => !isGone(path));
    if (this.marked.length > 0 && marked.length === 0) this.isMultiSelecting = false;
    this.marked = marked;
  }

  /** What goes along when it is dragged: all that is marked, if it is one of them. */
  takeAlong(node: Node): readonly ItemPath[] {
    return this.isMultiSelecting && this.isSelected(node) ? this.marked : [pathTo(node)];
  }

  nameFolder(isNaming: boolean): void {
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

  /** Nothing stays marked that can't be seen, unless it is about to be moved. */
  #leaveList(): void {
    this.isNamingFolder = false;
    this.contextPath = undefined;
    this.revealed = undefined;
    if (!this.destination) this.marked = [];
  }
}
