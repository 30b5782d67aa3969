import { observeFields } from "../../../../shared/core/observeFields.ts";
import {
  type Reader,
  readBoolean,
  readList,
  readNumber,
  readObject,
  readText,
  readTextOrNumber,
} from "../../../../shared/core/readers.ts";

/** The id of the private category, which each user has. */
export const PRIVATE_ID = -1;

/** A node of the tree as the server sends it. Each type of node has only some of these fields. */
export interface NodeFields {
  /**
   * "category", "folder" or "collection". Nodes above a category are keys and dimensions, whose types the
   * client doesn't use.
   */
  readonly type?: string;
  readonly text?: string;
  readonly engineId?: number;
  readonly categoryId?: number;
  /** The folder that contains the collection. */
  readonly folderId?: number;
  /** The folder that contains this folder. 0 or missing directly below a category. */
  readonly parentFolderId?: number;
  readonly keyId?: number;
  /** Missing or -1 for the members of the key itself. */
  readonly dimId?: number;
  /** The name of a filter that uses this collection. */
  readonly keyDimText?: string;
  readonly identifier?: string;
  readonly isDynamic?: boolean;
  readonly filterTreeFilter?: unknown;
  readonly leaf?: boolean;
  readonly children?: readonly NodeFields[];
}

export const readNode: Reader<NodeFields> = readObject<NodeFields>({
  type: readText,
  text: readTextOrNumber,
  engineId: readNumber,
  categoryId: readNumber,
  folderId: readNumber,
  parentFolderId: readNumber,
  keyId: readNumber,
  dimId: readNumber,
  keyDimText: readTextOrNumber,
  identifier: readText,
  isDynamic: readBoolean,
  filterTreeFilter: (data) => data ?? undefined,
  leaf: readBoolean,
  // Leaves out null, which servers send in place of deleted nodes.
  children: (data) => readNodes(data),
});

export const readNodes: Reader<readonly NodeFields[]> = readList(readNode);

export class CollectionNode {
  readonly fields: NodeFields;
  readonly parent: CollectionNode | undefined;
  text: string;
  children: readonly CollectionNode[];

  constructor(fields: NodeFields = {}, parent?: CollectionNode) {
    this.fields = fields;
    this.parent = parent;
    this.text = fields.text ?? "";
    this.children = (fields.children ?? []).map((child) => new CollectionNode(child, this));
    observeFields(this);
  }

  /** Unique among the children of the same node. */
  get id(): string {
    const { type, keyId, dimId, categoryId, engineId } = this.fields;
    return [type, keyId, dimId, categoryId, engineId].join(" ");
  }

  get isLeaf(): boolean {
    return this.fields.leaf === true;
  }

  get isCollection(): boolean {
    return this.fields.type === "collection";
  }

  /** The nodes from the top level down to this one, without the root. */
  get path(): readonly CollectionNode[] {
    return this.parent ? [...this.parent.path, this] : [];
  }

  /**
   * The names of the nodes above, such as "Store / Private". They distinguish search results that have the
   * same name.
   */
  get parentPath(): string {
    const names = this.parent?.path.map(({ text }) => text) ?? [];
    return names.filter((name, index) => name !== names[index - 1]).join(" / ");
  }

  /** Whether the other node is this one or below it. */
  contains(node: CollectionNode | undefined): boolean {
    return node !== undefined && (node === this || this.contains(node.parent));
  }

  /** The category that contains this node, or the node itself if it is one. */
  get category(): CollectionNode | undefined {
    return this.path.findLast(({ fields }) => fields.type === "category");
  }

  /** All nodes below this one. Each is followed by its own descendants. */
  get descendants(): readonly CollectionNode[] {
    return this.children.flatMap((child) => [child, ...child.descendants]);
  }

  /**
   * Adds a child that the server has saved. It replaces the node with the same id, even in another folder of
   * the category.
   */
  addOrReplaceChild(fields: NodeFields): CollectionNode {
    const child = new CollectionNode(fields, this);
    const isOld = (node: CollectionNode) =>
      node.fields.type === fields.type && node.fields.engineId === fields.engineId;
    const index = this.children.findIndex(isOld);
    if (index >= 0) {
      this.children = this.children.with(index, child);
      return child;
    }
    this.category?.descendants.find(isOld)?.removeFromParent();
    const isFirst = fields.type === "folder";
    this.children = isFirst ? [child, ...this.children] : [...this.children, child];
    return child;
  }

  removeFromParent(): void {
    if (this.parent) this.parent.children = this.parent.children.filter((each) => each !== this);
  }
}
