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

interface NodeRights {
  readonly canAddFolder: boolean;
  readonly canRename: boolean;
  readonly canDelete: boolean;
}

/** The tree of saved collections. Each filter panel loads it once. */
export class CollectionTree {
  readonly #app: App;
  /** The user's rights, by category and type of node. */
  #permissions: JsonObject = {};
  #showsAllKeys = false;
  root = new CollectionNode();
  /** The server has sent the tree. Until then, an empty tree doesn't mean that there are no collections. */
  isLoaded = false;
  /** Shown in place of the tree. Undefined if it has loaded, or if the user has cancelled the request. */
  failureMessage: string | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  get isEmpty(): boolean {
    return this.root.children.length === 0;
  }

  /**
   * With `isRefresh`, the server looks for changes by other users. With `showsAllKeys`, the tree also
   * contains keys that the dashboard doesn't use.
   */
  async load({
    isRefresh: isNew = false,
    showsAllKeys,
  }: {
    isRefresh?: boolean;
    showsAllKeys?: boolean;
  } = {}) {
    const answer = await this.sendRequest(
      "retrieveCollectionTree",
      { refreshCollections: isNew || null, returnAllKeyDims: showsAllKeys ?? null },
      {},
      { isRepeatable: true },
    );
    // If a tree was loaded before, keep it visible, and show no message.
    this.failureMessage = answer.ok || !this.isEmpty ? undefined : answer.message || undefined;
    if (!answer.ok) return false;
    this.isLoaded = true;
    const { children, keys, collectionPermissionsMap = {} } = readAnswer(answer.data) ?? {};
    const nodes = children ?? keys;
    if (!nodes) return true;
    this.#permissions = collectionPermissionsMap;
    this.#showsAllKeys = showsAllKeys === true;
    this.root = new CollectionNode({ children: nodes });
    return true;
  }

  /** Also loads changes by other users. */
  reload(): Promise<boolean> {
    return this.load({ isRefresh: true, showsAllKeys: this.#showsAllKeys });
  }

  /**
   * Sends a request about collections. Doesn't show failures to the user, so the caller must do that if the
   * user's selection could be lost.
   */
  sendRequest(
    action: string,
    params: object,
    fields: RequestFields = {},
    options: RequestOptions = {},
  ): Promise<Answer<Readonly<Record<string, unknown>>>> {
    const collectionParams = JSON.stringify(params);
    return this.#app.dashboards.requestData(
      { resource: "collections", action, collectionParams, ...fields },
      options,
    );
  }

  /** Finds the node that contains the collections of a key or of one of its dimensions. */
  findKeyOrDimension(keyId: number | undefined, dimId: number): CollectionNode | undefined {
    const key = this.root.children.find(({ fields }) => fields.keyId === keyId);
    return key?.children.find(({ fields }) => (fields.dimId ?? -1) === dimId);
  }

  /** Rights that the server doesn't mention are denied. */
  rightsOf({ fields }: CollectionNode): NodeRights {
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
