import { observeFields } from "../../../../shared/core/observeFields.ts";
import type { CollectionNode } from "./CollectionNode.ts";

/** Where the user stands in a tree of which one level shows at a time. */
export class TreeWalk {
  readonly #findRoot: () => CollectionNode;
  /** It can belong to a tree that another one has replaced. */
  place: CollectionNode | undefined = undefined;
  /** The level that one has just come back from. It is seen until it has slid away. */
  left: CollectionNode | undefined = undefined;

  constructor(findRoot: () => CollectionNode) {
    this.#findRoot = findRoot;
    observeFields(this);
  }

  get root(): CollectionNode {
    return this.#findRoot();
  }

  /** The node whose children show. */
  get shown(): CollectionNode {
    const { place, root } = this;
    return place && root.holds(place) ? place : root;
  }

  /** From the root to the level that shows. */
  get levels(): readonly CollectionNode[] {
    return [this.root, ...this.path];
  }

  /** The same without the root. */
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

  /** Back to the top. */
  begin(): void {
    this.left = undefined;
    this.place = undefined;
  }

  /** Stays where the user is while the tree comes anew, as far as the names there still lead. */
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
