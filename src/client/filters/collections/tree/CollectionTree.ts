import { type JsonObject, toObject } from "../../../../shared/core/json.ts";
import { observeFields } from "../../../../shared/core/observeFields.ts";
import { readObject } from "../../../../shared/core/readers.ts";
import type { App } from "../../../app/App.ts";
import type { Answer, RequestFields, RequestOptions } from "../../../connection/Connection.ts";
import { CollectionNode, readNodes } from "./CollectionNode.ts";

const readAnswer = readObject({
  children: readNodes,
  keys: readNodes,
  collectionPermissionsMap: toObject,
});

interface Rights {
  readonly canAddFolder: boolean;
  readonly canRename: boolean;
  readonly canDelete: boolean;
}

/** The collections that the server keeps, from the opening of the filters to their end. */
export class CollectionTree {
  readonly #app: App;
  /** By category and type of node, what the user may do. */
  #permissions: JsonObject = {};
  #showsAll = false;
  root = new CollectionNode();
  /** The server has told it. Until then, nobody knows of any collection, nor that there are none. */
  isKnown = false;
  /** Why the tree did not come. Who has stopped waiting for it knows. */
  failure: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isEmpty(): boolean {
    return this.root.children.length === 0;
  }

  /** `isNew` has the server look for what others have changed; `showsAll` says of which members. */
  async load({ isNew = false, showsAll }: { isNew?: boolean; showsAll?: boolean } = {}) {
    const answer = await this.ask(
      "retrieveCollectionTree",
      { refreshCollections: isNew || null, returnAllKeyDims: showsAll ?? null },
      {},
      { isRepeatable: true },
    );
    // What came before can still be used.
    this.failure = answer.ok || !this.isEmpty ? undefined : answer.message || undefined;
    if (!answer.ok) return false;
    this.isKnown = true;
    const { children, keys, collectionPermissionsMap = {} } = readAnswer(answer.data) ?? {};
    const nodes = children ?? keys;
    if (!nodes) return true;
    this.#permissions = collectionPermissionsMap;
    this.#showsAll = showsAll === true;
    this.root = new CollectionNode({ children: nodes });
    return true;
  }

  /** Looks for what others have changed in it. */
  renew(): Promise<boolean> {
    return this.load({ isNew: true, showsAll: this.#showsAll });
  }

  /** A failure is told only where members would be lost with it: all else stays on show as it was. */
  ask(
    action: string,
    params: object,
    fields: RequestFields = {},
    options: RequestOptions = {},
  ): Promise<Answer<Readonly<Record<string, unknown>>>> {
    const collectionParams = JSON.stringify(params);
    return this.#app.dashboards.ask(
      { resource: "collections", action, collectionParams, ...fields },
      options,
    );
  }

  /** What the tree holds for the members of a key, or of one of its dimensions. */
  findBranch(keyId: number | undefined, dimId: number): CollectionNode | undefined {
    const key = this.root.children.find(({ fields }) => fields.keyId === keyId);
    return key?.children.find(({ fields }) => (fields.dimId ?? -1) === dimId);
  }

  /** What the server doesn't mention is not allowed. */
  rightsOf({ fields }: CollectionNode): Rights {
    const { categoryId, type = "" } = fields;
    const flags = toObject(toObject(this.#permissions[String(categoryId)])[type]);
    const isFolder = type === "folder";
    const isAllowed = (ofFolder: string, ofCollection: string) =>
      (isFolder && flags[ofFolder] === true) ||
      (type === "collection" && flags[ofCollection] === true);
    return {
      canAddFolder: (isFolder || type === "category") && flags.addFolder === true,
      canRename: isAllowed("renameFolder", "renameCollection"),
      canDelete: isAllowed("deleteFolder", "deleteCollection"),
    };
  }
}
