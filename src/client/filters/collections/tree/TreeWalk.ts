import { observeFields } from "../../../../shared/core/observeFields.ts";
import type { CollectionNode } from "./CollectionNode.ts";

/** The user's position in a tree that shows one level at a time. */
export class TreeWalk {
  readonly #findRoot: () => CollectionNode;
  /** The node that the user has opened. It may belong to a tree that has been replaced since. */
  place: CollectionNode | undefined = undefined;
  /** The level from which the user has just gone back. It stays in the page until it has slid away. */
  left: CollectionNode | undefined = undefined;

  constructor(findRoot: () => CollectionNode) {
    this.#findRoot = findRoot;
    observeFields(this);
  }

  get root(): CollectionNode {
    return this.#findRoot();
  }

  /** The node whose children are visible. */
  get shown(): CollectionNode {
    const { place, root } = this;
    return place && root.holds(place) ? place : root;
  }

  /** From the root to the visible level. */
  get levels(): readonly CollectionNode[] {
    return [this.root, ...this.path];
  }

  /** The visible levels without the root. */
  get path(): readonly CollectionNode[] {
    const { root, shown } = this;
    return shown.path.slice(root.path.length);
  }

  get isAtTop(): boolean {
    return this.shown === this.root;
  }

  open(node: CollectionNode): void {
    this.left = undefined;
    this.place = node;
  }

  get wayBack(): (() => void) | undefined {
    return this.isAtTop ? undefined : this.back;
  }

  back(): void {
    if (this.isAtTop) return;
    this.left = this.shown;
    this.place = this.shown.parent;
  }

  /** Returns to the top level. */
  begin(): void {
    this.left = undefined;
    this.place = undefined;
  }

  /**
   * Loads the tree again, and then opens the same level by its path. If a folder of the path is gone, the
   * level above it opens.
   */
  async renew(load: () => Promise<boolean>): Promise<boolean> {
    const names = this.path.map(({ text }) => text);
    if (!(await load())) return false;
    this.begin();
    for (const name of names) {
      const next = this.shown.children.find(({ text }) => text === name);
      if (!next) break;
      this.place = next;
    }
    return true;
  }
}
