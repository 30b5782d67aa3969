import { type Company, findDimension, listDimensions } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import { refuse, type SignedInCall, type SignedInRoutes } from "../routing.ts";
import {
  findFilterMembers,
  formatDimensionIds,
  readDimension,
  readHostCodes,
} from "../widgets/drills/selections.ts";
import { type Fields, parseJson, toFields } from "../widgets/json.ts";
import {
  type Collection,
  type CollectionScope,
  type Entry,
  PRIVATE_CATEGORY_ID,
} from "./Collections.ts";
import { addCollectionMembers, formatCollectionKey, listCollectionKeys } from "./collectionKeys.ts";
import { listUsedDimensions } from "./keyDimensions.ts";
import {
  type Category,
  describeCategory,
  describeCategoryPermissions,
  describeCollectionTree,
  describeEntry,
  findOwner,
  toFolderId,
} from "./tree.ts";

/** Lists and changes the collections that users have saved in folders. */
export const collections: SignedInRoutes = {
  "collections/retrieveCollectionTree": retrieve,
  "collections/addfolder": (call) => answerChange(call, addFolder),
  "collections/addCollection": (call) => answerChange(call, addCollection),
  "collections/renamefolder": (call) => answerChange(call, renameFolder),
  "collections/renamecollection": (call) => answerChange(call, renameCollection),
  "collections/deletefolder": (call) => answerChange(call, deleteFolder),
  "collections/deletecollection": (call) => answerChange(call, deleteCollection),
  "api/filters/data-index": answerCollectionKey,
};

function listCategories({ session }: SignedInCall): readonly Category[] {
  const own = { id: PRIVATE_CATEGORY_ID, name: "Private", hasModifyRights: true };
  return [own, ...session.dataSet.categories];
}

const getUserKey = ({ session }: SignedInCall) => `${session.dataSet.id}/${session.user.name}`;

/** Returns the shared collections, and the user's own. */
export function listVisibleCollections(call: SignedInCall): readonly Collection[] {
  const categories = listCategories(call).map(({ id }) => id);
  return call.state.collections.entries
    .filter((entry) => entry.type === "collection")
    .filter(({ categoryId }) => categories.includes(categoryId))
    .filter(({ categoryId, owner }) => owner === findOwner(categoryId, getUserKey(call)));
}

/** Clients send only the key of a saved collection. This function adds its members to the selections. */
export function addMembersOfCollections(call: SignedInCall): SignedInCall {
  const { fields, state } = call;
  const opened = state.openDashboards.get(fields.sid ?? "");
  const fill = (name: string) => {
    const text = fields[name];
    // Most requests contain no collection, so don't parse them here.
    const hasCollections = text !== undefined && /"(collection_|\d+ -?\d+ \d+ )/.test(text);
    if (!hasCollections) return undefined;
    // If a dashboard is opened with selections, the client already knows the collections in them.
    const knownKeys = listCollectionKeys(parseJson(opened ? opened.fields.workspaceFilters : text));
    return {
      [name]: addCollectionMembers(state.collections, listCategories(call), text, knownKeys),
    };
  };
  return { ...call, fields: { ...fields, ...fill("workspaceFilters"), ...fill("widgets") } };
}

function retrieve(call: SignedInCall): unknown {
  const { fields, state } = call;
  const { company, collections: saved } = state;
  const { returnAllKeyDims } = toFields(parseJson(fields.collectionParams));
  const opened = state.openDashboards.get(fields.sid ?? "")?.dashboard;
  const dimensions =
    returnAllKeyDims === true || !opened
      ? listDimensions(company)
      : listUsedDimensions(company, opened.makeContent());
  const categories = listCategories(call);
  const describe = (dimension: Dimension) =>
    categories.map((each) => describeCategory(saved, dimension, each, getUserKey(call)));
  return {
    children: describeCollectionTree(company, dimensions, describe),
    collectionPermissionsMap: describeCategoryPermissions(categories),
  };
}

/** A change that a client requests, and the category, dimension and folder that it concerns. */
interface CollectionChange {
  readonly call: SignedInCall;
  readonly company: Company;
  readonly saved: SignedInCall["state"]["collections"];
  readonly dimension: Dimension;
  readonly scope: CollectionScope;
  readonly params: Fields;
  /** The folder that contains the entry, or 0 if the entry is directly in the category. */
  readonly parentId: number;
}

/** The web viewer sends the same parameters in another format. */
export function saveCollection(call: SignedInCall, params: Fields): unknown {
  return answerChange(call, addCollection, params);
}

function answerChange(
  call: SignedInCall,
  change: (place: CollectionChange) => unknown,
  params = toFields(parseJson(call.fields.collectionParams)),
): unknown {
  const { company, collections: saved } = call.state;
  const { keyDimension, categoryId, parentFolderId } = params;
  const dimension = readDimension(company, keyDimension);
  const category = listCategories(call).find(({ id }) => id === categoryId);
  if (!dimension || !category) return refuse(400, "This category does not exist.");
  if (!category.hasModifyRights) {
    const message = `You may not change what is in “${category.name}”.`;
    return { success: false, infoMessage: message, message };
  }
  const owner = findOwner(category.id, getUserKey(call));
  const scope = { categoryId: category.id, dimensionIds: formatDimensionIds(dimension), owner };
  const parentId = parentFolderId === toFolderId(category.id) ? 0 : Number(parentFolderId ?? 0);
  return change({ call, company, saved, dimension, scope, params, parentId });
}

function addFolder({ saved, dimension, scope, params, parentId }: CollectionChange): unknown {
  const name = String(params.folderName);
  if (saved.findByName("folder", scope, name)) return { message: describeNameConflict(name) };
  return describeEntry(dimension, saved.add({ ...scope, type: "folder", name, parentId }));
}

function addCollection({ saved, dimension, scope, params, parentId }: CollectionChange): unknown {
  const name = String(params.collectionName);
  const hostCodes = readHostCodes(params.selections);
  const members = findFilterMembers({ dimension, hostCodes });
  const content = { members, isExclude: params.isExclude === true };
  const existing = saved.findByName("collection", scope, name);
  if (!existing) {
    const added = saved.add({ ...scope, ...content, type: "collection", name, parentId });
    return describeEntry(dimension, added);
  }
  if (params.isReplace !== true) {
    const message = `${describeNameConflict(name)} Replace it?`;
    return { alreadyExists: true, message, engineId: existing.id };
  }
  return describeEntry(dimension, saved.update(existing, { ...content, parentId }));
}

function renameFolder(change: CollectionChange): unknown {
  const { originalFolderName, folderName } = change.params;
  return rename(change, findFolder(change, originalFolderName), folderName);
}

function renameCollection(change: CollectionChange): unknown {
  const { originalCollectionName, collectionId, collectionName } = change.params;
  const entry = change.saved.find(collectionId);
  const isHere = entry?.type === "collection" && entry.parentId === change.parentId;
  const isMeant = isHere && entry.name === originalCollectionName;
  return rename(change, isMeant ? entry : undefined, collectionName);
}

function rename(
  { saved, scope, params }: CollectionChange,
  entry: Entry | undefined,
  newName: unknown,
) {
  if (!entry) return { success: false, infoMessage: "This no longer exists." };
  const name = String(newName);
  const other = saved.findByName(entry.type, scope, name);
  if (other && other !== entry) {
    const message = `${describeNameConflict(name)} Replace it?`;
    if (params.isReplace !== true) return { success: true, alreadyExists: true, message };
    if (saved.containsEntry(other, entry)) {
      return { success: false, infoMessage: `“${name}” holds what you want to rename.` };
    }
    saved.remove(other.id);
  }
  saved.update(entry, { name });
  return { success: true };
}

function deleteFolder(change: CollectionChange): unknown {
  return remove(change, findFolder(change, change.params.folderName));
}

function deleteCollection(change: CollectionChange): unknown {
  const { collectionId, collectionName } = change.params;
  const entry = change.saved.find(collectionId);
  return remove(change, entry?.name === collectionName ? entry : undefined);
}

function remove({ saved }: CollectionChange, entry: Entry | undefined): unknown {
  if (!entry) return { message: "This no longer exists." };
  saved.remove(entry.id);
  return {};
}

/** Clients identify a folder by its name and the folder above it. */
function findFolder(
  { saved, scope, parentId }: CollectionChange,
  name: unknown,
): Entry | undefined {
  const folder = saved.findByName("folder", scope, name);
  return folder?.parentId === parentId ? folder : undefined;
}

function describeNameConflict(name: string): string {
  return `There is already a “${name}” here.`;
}

/** Returns the key with which the client must identify a collection in requests. */
function answerCollectionKey({ request, state }: SignedInCall): unknown {
  const { keyId, dimId, collectionId, dateSetupId } = toFields(request.json);
  const dimension = findDimension(state.company, keyId, dimId);
  if (request.method !== "POST" || !dimension) return refuse(400, "There are no such members.");
  return Response.json(
    formatCollectionKey({
      keyId: dimension.keyId,
      dimId: dimension.dimId,
      ...(typeof collectionId === "number"
        ? { id: collectionId }
        : { randomId: crypto.randomUUID().slice(0, 8) }),
      dateSetupId: typeof dateSetupId === "string" ? dateSetupId : undefined,
    }),
  );
}
