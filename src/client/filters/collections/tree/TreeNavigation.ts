import { observeFields } from "../../../../shared/core/observeFields.ts";
import type { CollectionNode } from "./CollectionNode.ts";

/** The user's position in a tree that shows one level at a time. */
export class TreeNavigation {
  readonly #findRoot: () => CollectionNode;
  /** The node that the user has opened. It may belong to a tree that has been replaced since. */
  openedNode: CollectionNode | undefined = undefined;
  /** The level that the user has left with the back button. It stays in the page until it has slid away. */
  previousLevel: CollectionNode | undefined = undefined;

  constructor(findRoot: () => CollectionNode) {
    this.#findRoot = findRoot;
    observeFields(this);
  }

  get root(): CollectionNode {
    return this.#findRoot();
  }

  /** The node whose children are visible. */
  get currentNode(): CollectionNode {
    const { openedNode, root } = this;
    return openedNode && root.contains(openedNode) ? openedNode : root;
  }

  /** The nodes from the root to the visible one. */
  get levels(): readonly CollectionNode[] {
    return [this.root, ...this.path];
  }

  /** The nodes that the user has opened, from the top level to the visible one. Without the root. */
  get path(): readonly CollectionNode[] {
    const { root, currentNode } = this;
    return currentNode.path.slice(root.path.length);
  }

  get isAtTop(): boolean {
    return this.currentNode === this.root;
  }

  openNode(node: CollectionNode): void {
    this.previousLevel = undefined;
    this.openedNode = node;
  }

  get backAction(): (() => void) | undefined {
    return this.isAtTop ? undefined : this.goBack;
  }

  goBack(): void {
    if (this.isAtTop) return;
    this.previousLevel = this.currentNode;
    this.openedNode = this.currentNode.parent;
  }

  goToTop(): void {
    this.previousLevel = undefined;
    this.openedNode = undefined;
  }

  /**
   * Loads the tree again, and then opens the same level by its path. If a folder of the path is gone, the
   * level above it opens.
   */
  async reloadTree(loadTree: () => Promise<boolean>): Promise<boolean> {
    const names = this.path.map(({ text }) => text);
    if (!(await loadTree())) return false;
    this.goToTop();
    for (const name of names) {
      const next = this.currentNode.children.find(({ text }) => text === name);
      if (!next) break;
      this.openedNode = next;
    }
    return true;
  }
}
