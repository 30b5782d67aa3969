import type { Company } from "../company/company.ts";
import type { Dimension } from "../company/dimensions.ts";
import { formatDimensionIds } from "../widgets/drills/selections.ts";
import {
  type CollectionScope,
  type Collections,
  type Entry,
  PRIVATE_CATEGORY_ID,
} from "./Collections.ts";
import { formatCollectionKey } from "./collectionKeys.ts";

export interface Category {
  readonly id: number;
  readonly name: string;
  readonly hasModifyRights: boolean;
}

/** Returns the id that clients send in place of a folder's if an entry is directly in a category. */
export const toFolderId = (categoryId: number): number => 1000 + categoryId;

/**
 * Lists the keys, their dimensions, the categories in each, and the folders and collections that users have
 * saved there.
 */
export function describeCollectionTree(
  company: Company,
  dimensions: readonly Dimension[],
  describeCategories: (dimension: Dimension) => readonly object[],
): readonly object[] {
  return [...new Set(dimensions.map(({ key }) => key))].map((key) => {
    const { keyId, name } = company.dimensions[key];
    const own = dimensions.filter((dimension) => dimension.key === key);
    return {
      type: "key",
      text: name,
      keyId,
      children: own.map((dimension) => ({
        type: "dimension",
        text: dimension.name,
        keyId,
        ...(dimension.dimId !== undefined && { dimId: dimension.dimId }),
        children: describeCategories(dimension),
      })),
    };
  });
}

export function describeCategory(
  collections: Collections,
  dimension: Dimension,
  { id, name }: Category,
  owner: string,
): object {
  const scope = {
    categoryId: id,
    dimensionIds: formatDimensionIds(dimension),
    owner: findOwner(id, owner),
  };
  const entries = collections.listIn(scope);
  const describeIn = (parentId: number): object[] =>
    entries
      .filter((entry) => entry.parentId === parentId)
      .toSorted((one, other) => other.type.localeCompare(one.type))
      .map((entry) => ({
        ...describeEntry(dimension, entry),
        ...(entry.type === "folder" && { children: describeIn(entry.id) }),
      }));
  const { keyId, dimId = -1 } = dimension;
  return {
    type: "category",
    text: name,
    engineId: toFolderId(id),
    categoryId: id,
    keyId,
    dimId,
    // Servers send null in place of deleted entries.
    children: [null, null, ...describeIn(0)],
  };
}

export function describeEntry(dimension: Dimension, entry: Entry): object {
  const { id, type, name, categoryId, parentId } = entry;
  const { keyId, dimId = -1 } = dimension;
  const common = {
    type,
    text: name,
    engineId: id,
    categoryId,
    keyId,
    dimId,
    leaf: type === "collection",
    parentFolderId: parentId,
  };
  if (type === "folder") return { ...common, folderName: name };
  return {
    ...common,
    collectionName: name,
    ...(entry.isDynamic && { isDynamic: true }),
    folderId: parentId,
    keyDimText: dimension.name,
    identifier: formatCollectionKey({ keyId, dimId, id }),
  };
}

/** Only private entries have an owner. */
export function findOwner(categoryId: number, userKey: string): CollectionScope["owner"] {
  return categoryId === PRIVATE_CATEGORY_ID ? userKey : undefined;
}

export function describeCategoryPermissions(categories: readonly Category[]): object {
  const describe = ({ id, hasModifyRights: isAllowed }: Category) => [
    id,
    {
      category: { addFolder: isAllowed, addCollection: isAllowed },
      folder: {
        addFolder: isAllowed,
        addCollection: isAllowed,
        renameFolder: isAllowed,
        deleteFolder: isAllowed,
      },
      collection: {
        editCollection: isAllowed,
        renameCollection: isAllowed,
        deleteCollection: isAllowed,
      },
    },
  ];
  return Object.fromEntries(categories.map(describe));
}
