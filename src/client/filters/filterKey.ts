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

function toNumber(part: string | undefined): number | undefined {
  const value = Number(part);
  return Number.isNaN(value) ? undefined : value;
}
