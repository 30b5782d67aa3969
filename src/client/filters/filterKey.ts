import type { MapOf } from "../../shared/core/readers.ts";

/** What the key of a filter in the server's maps says. */
interface FilterKey {
  readonly keyId: number | undefined;
  readonly dimId: number | undefined;
  /** A saved collection, where the filter lets the members of one pass. */
  readonly collection?: { readonly id: string; readonly categoryId?: string };
}

/**
 * With `privateCollections`, a collection of members has an identifier of this form. The third part is
 * its id, if it was saved.
 */
const COLLECTION_INDEX = /^collection_(\d+|null)_(\d+|null)_(\d+|null)/;

/** Reads "12 3", "12 3 45 7" with a collection and its category, and "collection_12_3_45". */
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
 * The key by which a map holds what the given one names. A collection that was just saved is known by
 * its ids, and by an identifier once the server has applied it.
 */
export function findKey(map: MapOf<unknown>, key: string): string | undefined {
  if (Object.hasOwn(map, key)) return key;
  const ids = writeIds(key);
  return ids === undefined ? undefined : Object.keys(map).find((each) => writeIds(each) === ids);
}

/** Of a saved collection. */
function writeIds(key: string): string | undefined {
  const { keyId, dimId = -1, collection } = readFilterKey(key);
  return collection && [keyId, dimId, collection.id].join(" ");
}

function toNumber(part: string | undefined): number | undefined {
  const value = Number(part);
  return Number.isNaN(value) ? undefined : value;
}
