import { readBoolean, readObject, readText } from "../../../../shared/core/readers.ts";
import { format } from "../../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../../shared/ui/Messages.ts";
import { validateName } from "../../../../shared/ui/prompt/validateName.ts";
import type { App } from "../../../app/App.ts";
import type { CollectionNode } from "./CollectionNode.ts";
import type { CollectionTree } from "./CollectionTree.ts";

const readAnswer = readObject({
  success: readBoolean,
  infoMessage: readText,
  alreadyExists: readBoolean,
  message: readText,
});

/** Renames a folder or collection. Returns false if the user has to enter another name. */
export async function renameNode(
  app: App,
  tree: CollectionTree,
  node: CollectionNode,
  name: string,
  isReplace = false,
): Promise<boolean> {
  const { messages, texts } = app;
  const forbidden = node.isCollection
    ? texts.COLLECTION_INVALID_CHARACTERS
    : texts.FOLDER_INVALID_CHARACTERS;
  if (!validateName(name, { forbidden, empty: texts.IDS_ERR_NAME_EMPTY }, messages)) return false;
  const action = node.isCollection ? "renamecollection" : "renamefolder";
  const params = { isReplace, ...renameParams(node, name) };
  const answer = await tree.sendRequest(action, params, {}, { isIrreversible: true });
  if (!answer.ok) return false;
  const { success, infoMessage = "", alreadyExists, message } = readAnswer(answer.data) ?? {};
  if (success === false) {
    void messages.alert("", infoMessage);
    return false;
  }
  if (alreadyExists) {
    const isSure = await messages.confirm("", message ?? "");
    return isSure && renameNode(app, tree, node, name, true);
  }
  if (message) {
    void messages.alert("", message);
    return true;
  }
  if (isReplace) findReplacedNode(node, name)?.removeFromParent();
  node.text = name;
  return true;
}

/**
 * Finds the node that the renamed one has replaced, because both had the same name. Depending on the server,
 * names are unique in each folder or in each category.
 */
function findReplacedNode(node: CollectionNode, name: string): CollectionNode | undefined {
  const { type, keyId, dimId } = node.fields;
  const isReplaced = (each: CollectionNode) =>
    each !== node &&
    each.text === name &&
    each.fields.type === type &&
    each.fields.keyId === keyId &&
    each.fields.dimId === dimId;
  return node.parent?.children.find(isReplaced) ?? node.category?.descendants.find(isReplaced);
}

/**
 * Asks the user, and then deletes a folder or collection at the server. Returns the server's message if it
 * refuses.
 */
export async function deleteNode(
  { messages, texts }: App,
  tree: CollectionTree,
  node: CollectionNode,
): Promise<string | undefined> {
  const { isCollection, text } = node;
  const warning = isCollection ? texts.DELETE_COLLECTION_WARNING : texts.DELETE_COL_FOLDER_WARNING;
  if (!(await messages.confirm("", format(warning, escapeMarkup(text))))) return undefined;
  const action = isCollection ? "deletecollection" : "deletefolder";
  const answer = await tree.sendRequest(action, deletionParams(node), {}, { isIrreversible: true });
  if (!answer.ok) return undefined;
  const { message } = readAnswer(answer.data) ?? {};
  if (!message) node.removeFromParent();
  return message;
}

function renameParams(node: CollectionNode, name: string): object {
  const { fields, isCollection, text } = node;
  const { engineId, folderId, parentFolderId = 0 } = fields;
  return {
    ...categoryFieldsOf(node),
    ...(isCollection
      ? {
          originalCollectionName: text,
          collectionName: name,
          collectionId: engineId,
          parentFolderId: folderId,
        }
      : { originalFolderName: text, folderName: name, parentFolderId }),
  };
}

function deletionParams(node: CollectionNode): object {
  const { fields, isCollection, text } = node;
  const { engineId, parentFolderId = 0 } = fields;
  return {
    ...categoryFieldsOf(node),
    ...(isCollection ? { collectionName: text, collectionId: engineId } : { folderName: text }),
    parentFolderId,
  };
}

function categoryFieldsOf({ fields: { keyId, dimId, categoryId } }: CollectionNode): object {
  return { keyDimension: { keyId, dimId }, categoryId };
}
