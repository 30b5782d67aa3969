import { observeFields } from "../../../../shared/core/observeFields.ts";
import {
  type Reader,
  readAmount,
  readFlag,
  readList,
  readObject,
  readText,
  readWord,
} from "../../../../shared/core/readers.ts";

/** The category that each user has for himself or herself. */
export const PRIVATE_ID = -1;

/** A node as the server describes it. Each kind has some of the fields. */
export interface NodeFields {
  /** "category", "folder" or "collection"; what stands above them has names that nobody reads. */
  readonly type?: string;
  readonly text?: string;
  readonly engineId?: number;
  readonly categoryId?: number;
  /** The folder that holds a collection. */
  readonly folderId?: number;
  /** The folder above; 0 or missing directly below a category. */
  readonly parentFolderId?: number;
  readonly keyId?: number;
  /** Missing or -1 where the members are those of the key itself. */
  readonly dimId?: number;
  /** Names the filter that is made of a collection. */
  readonly keyDimText?: string;
  readonly identifier?: string;
  readonly isDynamic?: boolean;
  readonly filterTreeFilter?: unknown;
  /** It holds no others. */
  readonly leaf?: boolean;
  readonly children?: readonly NodeFields[];
}

export const readNode: Reader<NodeFields> = readObject<NodeFields>({
  type: readText,
  text: readWord,
  engineId: readAmount,
  categoryId: readAmount,
  folderId: readAmount,
  parentFolderId: readAmount,
  keyId: readAmount,
  dimId: readAmount,
  keyDimText: readWord,
  identifier: readText,
  isDynamic: readFlag,
  filterTreeFilter: (given) => given ?? undefined,
  leaf: readFlag,
  // Null stands where something was deleted.
  children: (given) => readNodes(given),
});

export const readNodes: Reader<readonly NodeFields[]> = readList(readNode);

/** One entry of the tree of collections, together with what lies below it. */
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

  /** Tells it from the others beside it. */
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

  /** From below the root down to this one. */
  get path(): readonly CollectionNode[] {
    return this.parent ? [...this.parent.path, this] : [];
  }

  /** Tells it from another one of the same name. */
  get place(): string {
    const names = this.parent?.path.map(({ text }) => text) ?? [];
    return names.filter((name, index) => name !== names[index - 1]).join(" / ");
  }

  /** Whether it is this node or stands below it. */
  holds(node: CollectionNode | undefined): boolean {
    return node !== undefined && (node === this || this.holds(node.parent));
  }

  /** The nearest category, which may be this one. */
  get category(): CollectionNode | undefined {
    return this.path.findLast(({ fields }) => fields.type === "category");
  }

  /** All below, each before what it holds. */
  get descendants(): readonly CollectionNode[] {
    return this.children.flatMap((child) => [child, ...child.descendants]);
  }

  /** Takes the place of the one with the same id, wherever that stood. */
  keep(fields: NodeFields): CollectionNode {
    const kept = new CollectionNode(fields, this);
    const isOld = (node: CollectionNode) =>
      node.fields.type === fields.type && node.fields.engineId === fields.engineId;
    const index = this.children.findIndex(isOld);
    if (index >= 0) {
      this.children = this.children.with(index, kept);
      return kept;
    }
    this.category?.descendants.find(isOld)?.remove();
    const isFirst = fields.type === "folder";
    this.children = isFirst ? [kept, ...this.children] : [...this.children, kept];
    return kept;
  }

  remove(): void {
    if (this.parent) this.parent.children = this.parent.children.filter((each) => each !== this);
  }
}
