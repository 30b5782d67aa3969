import type { MapOf } from "../../shared/core/readers.ts";

/** The ids of which a filter's key consists. */
interface FilterKey {
  readonly keyId: number | undefined;
  readonly dimId: number | undefined;
  /** Undefined unless the filter uses a saved collection. */
  readonly collection?: { readonly id: string; readonly categoryId?: string };
}

/**
 * Matches an identifier such as "collection_12_3_45": the ids of the key, of the dimension and, if it was
 * saved, of the collection. Servers with `privateCollections` use it for collections and for members that are
 * not saved as one.
 */
const COLLECTION_IDENTIFIER = /^collection_(\d+|null)_(\d+|null)_(\d+|null)/;

/** Reads keys such as "12 3", "12 3 45 7" (with a collection and its category) and "collection_12_3_45". */
export function readFilterKey(key: string): FilterKey {
  const [, ...identifierParts] = key.match(COLLECTION_IDENTIFIER) ?? [];
  const isIdentifier = identifierParts.length > 0;
  const [keyId, dimId, id = "null", categoryId] = isIdentifier ? identifierParts : key.split(" ");
  const isSaved = id !== "null" && (isIdentifier || categoryId !== undefined);
  return {
    keyId: toNumber(keyId),
    dimId: toNumber(dimId),
    ...(isSaved && { collection: { id, ...(categoryId && { categoryId }) } }),
  };
}

/**
 * Returns the key that `map` uses for the same filter. It can differ from `key`: for a new collection, the
 * client uses its ids, until the server replaces them with an identifier.
 */
export function findEquivalentKey(map: MapOf<unknown>, key: string): string | undefined {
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
