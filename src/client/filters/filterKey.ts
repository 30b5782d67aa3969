import type { MapOf } from "../../shared/core/readers.ts";

/** The ids in the key by which the server's maps identify a filter. */
interface FilterKey {
  readonly keyId: number | undefined;
  readonly dimId: number | undefined;
  /** Only for a filter by a saved collection. */
  readonly collection?: { readonly id: string; readonly categoryId?: string };
}

/**
 * The identifier of a filter by a collection or by members without a name, on servers with
 * `privateCollections`. It contains the ids of the key, of the dimension and, if it was saved, of the
 * collection.
 */
const COLLECTION_INDEX = /^collection_(\d+|null)_(\d+|null)_(\d+|null)/;

/** Reads keys such as "12 3", "12 3 45 7" (with a collection and its category) and "collection_12_3_45". */
export function readFilterKey(key: string): FilterKey {
  const [, ...index] = key.match(COLLECTION_INDEX) ?? [];
  const isIndex = index.length > 0;
  const [keyId, dimId, id = "null", categoryId] = isIndex ? index : key.split(" ");
  const isSaved = id !== "null" && (isIndex || categoryId !== undefined);
  return {
    keyId: toNumber(keyId),
    dimId: toNumber(dimId),
    ...(isSaved && { collection: { id, ...(categoryId && { categoryId }) } }),
  };
}

/**
 * Finds the key under which a map contains this filter. It may be written in another way: the key of a new
 * collection consists of ids until the server has applied the filter, and is then an identifier.
 */
export function findFilterKey(map: MapOf<unknown>, key: string): string | undefined {
  if (Object.hasOwn(map, key)) return key;
  const ids = collectionIdsOf(key);
  return ids === undefined
    ? undefined
    : Object.keys(map).find((each) => collectionIdsOf(each) === ids);
}

/** Returns the ids of a saved collection as one text. Undefined for other filters. */
function collectionIdsOf(key: string): string | undefined {
  const { keyId, dimId = -1, collection } = readFilterKey(key);
  return collection && [keyId, dimId, collection.id].join(" ");
}

function toNumber(part: string | undefined): number | undefined {
  const value = Number(part);
  return Number.isNaN(value) ? undefined : value;
}
