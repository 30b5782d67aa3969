import { type Company, findDimension, listDimensions } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import { refuse, type SignedInCall, type SignedInRoutes } from "../routing.ts";
import {
  findMembers,
  readDimension,
  readHostCodes,
  toKeyText,
} from "../widgets/drills/selections.ts";
import { type Fields, parse, toFields } from "../widgets/json.ts";
import { type Collection, type Entry, PRIVATE_ID, type Shelf } from "./Collections.ts";
import { fillIn, listTold, writeIndex } from "./indexes.ts";
import { listUsed } from "./keyDimensions.ts";
import {
  type Category,
  describeCategory,
  describeEntry,
  describePermissions,
  describeTree,
  ownerOf,
  placeOf,
} from "./tree.ts";

/** Lists and changes the collections that users have saved in folders. */
export const collections: SignedInRoutes = {
  "collections/retrieveCollectionTree": retrieve,
  "collections/addfolder": (call) => changeShelf(call, addFolder),
  "collections/addCollection": (call) => changeShelf(call, addCollection),
  "collections/renamefolder": (call) => changeShelf(call, renameFolder),
  "collections/renamecollection": (call) => changeShelf(call, renameCollection),
  "collections/deletefolder": (call) => changeShelf(call, deleteFolder),
  "collections/deletecollection": (call) => changeShelf(call, deleteCollection),
  "api/filters/data-index": nameSelection,
};

function listCategories({ session }: SignedInCall): readonly Category[] {
  const own = { id: PRIVATE_ID, name: "Private", hasModifyRights: true };
  return [own, ...session.dataSet.categories];
}

const nameUser = ({ session }: SignedInCall) => `${session.dataSet.id}/${session.user.name}`;

/** Returns the shared collections, and the user's own. */
export function listVisible(call: SignedInCall): readonly Collection[] {
  const categories = listCategories(call).map(({ id }) => id);
  return call.state.collections.entries
    .filter((entry) => entry.type === "collection")
    .filter(({ categoryId }) => categories.includes(categoryId))
    .filter(({ categoryId, owner }) => owner === ownerOf(categoryId, nameUser(call)));
}

/** Clients send only the key of a saved collection. This function adds its members to the selections. */
export function resolveCollections(call: SignedInCall): SignedInCall {
  const { fields, state } = call;
  const opened = state.opened.get(fields.sid ?? "");
  const fill = (name: string) => {
    const text = fields[name];
    // Most requests contain no collection, so don't parse them here.
    const hasSome = text !== undefined && /"(collection_|\d+ -?\d+ \d+ )/.test(text);
    if (!hasSome) return undefined;
    // If a dashboard is opened with selections, the client already knows the collections in them.
    const told = listTold(parse(opened ? opened.fields.workspaceFilters : text));
    return { [name]: fillIn(state.collections, listCategories(call), text, told) };
  };
  return { ...call, fields: { ...fields, ...fill("workspaceFilters"), ...fill("widgets") } };
}

function retrieve(call: SignedInCall): unknown {
  const { fields, state } = call;
  const { company, collections: saved } = state;
  const { returnAllKeyDims } = toFields(parse(fields.collectionParams));
  const opened = state.opened.get(fields.sid ?? "")?.dashboard;
  const dimensions =
    returnAllKeyDims === true || !opened
      ? listDimensions(company)
      : listUsed(company, opened.makeContent());
  const categories = listCategories(call);
  const describe = (dimension: Dimension) =>
    categories.map((each) => describeCategory(saved, dimension, each, nameUser(call)));
  return {
    children: describeTree(company, dimensions, describe),
    collectionPermissionsMap: describePermissions(categories),
  };
}

/** A change that a client requests, and the category, dimension and folder that it concerns. */
interface Place {
  readonly call: SignedInCall;
  readonly company: Company;
  readonly saved: SignedInCall["state"]["collections"];
  readonly dimension: Dimension;
  readonly shelf: Shelf;
  readonly params: Fields;
  /** The folder that contains the entry, or 0 if the entry is directly in the category. */
  readonly parentId: number;
}

/** The web viewer sends the same parameters in another format. */
export function saveCollection(call: SignedInCall, params: Fields): unknown {
  return changeShelf(call, addCollection, params);
}

function changeShelf(
  call: SignedInCall,
  change: (place: Place) => unknown,
  params = toFields(parse(call.fields.collectionParams)),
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
  const owner = ownerOf(category.id, nameUser(call));
  const shelf = { categoryId: category.id, keyText: toKeyText(dimension), owner };
  const parentId = parentFolderId === placeOf(category.id) ? 0 : Number(parentFolderId ?? 0);
  return change({ call, company, saved, dimension, shelf, params, parentId });
}

function addFolder({ saved, dimension, shelf, params, parentId }: Place): unknown {
  const name = String(params.folderName);
  if (saved.findByName("folder", shelf, name)) return { message: describeClash(name) };
  return describeEntry(dimension, saved.add({ ...shelf, type: "folder", name, parentId }));
}

function addCollection({ saved, dimension, shelf, params, parentId }: Place): unknown {
  const name = String(params.collectionName);
  const hostCodes = readHostCodes(params.selections);
  const members = findMembers({ dimension, hostCodes });
  const content = { members, isExclude: params.isExclude === true };
  const existing = saved.findByName("collection", shelf, name);
  if (!existing) {
    const added = saved.add({ ...shelf, ...content, type: "collection", name, parentId });
    return describeEntry(dimension, added);
  }
  if (params.isReplace !== true) {
    const message = `${describeClash(name)} Replace it?`;
    return { alreadyExists: true, message, engineId: existing.id };
  }
  return describeEntry(dimension, saved.change(existing, { ...content, parentId }));
}

function renameFolder(place: Place): unknown {
  const { originalFolderName, folderName } = place.params;
  return rename(place, findFolder(place, originalFolderName), folderName);
}

function renameCollection(place: Place): unknown {
  const { originalCollectionName, collectionId, collectionName } = place.params;
  const entry = place.saved.find(collectionId);
  const isHere = entry?.type === "collection" && entry.parentId === place.parentId;
  const isMeant = isHere && entry.name === originalCollectionName;
  return rename(place, isMeant ? entry : undefined, collectionName);
}

function rename({ saved, shelf, params }: Place, entry: Entry | undefined, given: unknown) {
  if (!entry) return { success: false, infoMessage: "This no longer exists." };
  const name = String(given);
  const other = saved.findByName(entry.type, shelf, name);
  if (other && other !== entry) {
    const message = `${describeClash(name)} Replace it?`;
    if (params.isReplace !== true) return { success: true, alreadyExists: true, message };
    if (saved.holds(other, entry)) {
      return { success: false, infoMessage: `“${name}” holds what you want to rename.` };
    }
    saved.remove(other.id);
  }
  saved.change(entry, { name });
  return { success: true };
}

function deleteFolder(place: Place): unknown {
  return remove(place, findFolder(place, place.params.folderName));
}

function deleteCollection(place: Place): unknown {
  const { collectionId, collectionName } = place.params;
  const entry = place.saved.find(collectionId);
  return remove(place, entry?.name === collectionName ? entry : undefined);
}

function remove({ saved }: Place, entry: Entry | undefined): unknown {
  if (!entry) return { message: "This no longer exists." };
  saved.remove(entry.id);
  return {};
}

/** Clients identify a folder by its name and the folder above it. */
function findFolder({ saved, shelf, parentId }: Place, name: unknown): Entry | undefined {
  const folder = saved.findByName("folder", shelf, name);
  return folder?.parentId === parentId ? folder : undefined;
}

function describeClash(name: string): string {
  return `There is already a “${name}” here.`;
}

/** Returns the key with which the client must identify a collection in requests. */
function nameSelection({ request, state }: SignedInCall): unknown {
  const { keyId, dimId, collectionId, dateSetupId } = toFields(request.json);
  const dimension = findDimension(state.company, keyId, dimId);
  if (request.method !== "POST" || !dimension) return refuse(400, "There are no such members.");
  return Response.json(
    writeIndex({
      keyId: dimension.keyId,
      dimId: dimension.dimId,
      ...(typeof collectionId === "number"
        ? { id: collectionId }
        : { mark: crypto.randomUUID().slice(0, 8) }),
      dateSetupId: typeof dateSetupId === "string" ? dateSetupId : undefined,
    }),
  );
}
