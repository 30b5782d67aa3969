import { parseJson, toFields } from "../widgets/json.ts";
import type { Collection, Collections } from "./Collections.ts";

/** Identifies a collection by which a client filters. Only a saved collection has an `id`. */
export interface CollectionKey {
  readonly keyId: number;
  readonly dimId?: number | undefined;
  readonly id?: number | undefined;
  /** Set if the collection only filters some dates of a widget. */
  readonly dateSetupId?: string | undefined;
  /** A random text that distinguishes collections that were not saved. */
  readonly randomId?: string | undefined;
}

/** Returns the key with which clients identify the collection in requests, such as "collection_1_null_7". */
export function formatCollectionKey({
  keyId,
  dimId,
  id,
  dateSetupId,
  randomId,
}: CollectionKey): string {
  const dimension = dimId !== undefined && dimId >= 0 ? dimId : null;
  const ending = [dateSetupId && `date-${dateSetupId}`, randomId].filter((part) => part);
  return ["collection", keyId, dimension, id ?? null, ...ending].map(String).join("_");
}

/** Until clients know this key, they send four ids instead, such as "1 -1 7 1". This function reads both. */
export function parseCollectionKey(name: string): CollectionKey | undefined {
  const [, keyId, dimId, id, dateSetupId, randomId] =
    name.match(/^collection_(\d+)_(\d+|null)_(\d+|null)(?:_date-([^_]+))?(?:_(\w+))?$/) ??
    name.match(/^(\d+) (-?\d+) (\d+) -?\d+$/) ??
    [];
  if (keyId === undefined) return undefined;
  return { keyId: Number(keyId), dimId: toId(dimId), id: toId(id), dateSetupId, randomId };
}

function toId(text: string | undefined): number | undefined {
  const id = Number(text);
  return id >= 0 ? id : undefined;
}

export function findCollection(collections: Collections, key: string): Collection | undefined {
  const found = collections.find(parseCollectionKey(key)?.id);
  return found?.type === "collection" ? found : undefined;
}

/** The keys of collections of which the client already knows whether they exclude their members. */
type KnownKeys = ReadonlySet<string>;

/** Returns the keys of all collections in these selections. */
export function listCollectionKeys(selections: unknown): KnownKeys {
  const indexes = Object.keys(toFields(toFields(selections).dimension)).map(parseCollectionKey);
  return new Set(indexes.flatMap((index) => (index ? [formatCollectionKey(index)] : [])));
}

/**
 * Adds the members and names of saved collections to everything that a client has selected. `knownKeys`
 * contains the collections by which the dashboard was filtered before.
 */
export function addCollectionMembers(
  collections: Collections,
  categories: readonly { readonly id: number; readonly name: string }[],
  text: string,
  knownKeys: KnownKeys,
): string {
  const describe = ({ id, categoryId, isDynamic, name }: Collection) => {
    const category = categories.find((each) => each.id === categoryId)?.name;
    return { id, categoryId, isDynamic, name, category };
  };
  let currentKeys = knownKeys;
  const filled = JSON.stringify(parseJson(text), (name, value) => {
    // Each widget has its own steps. After a collection was used in one step, the client knows it in the next
    // ones.
    if (name === "downLevels") currentKeys = new Set();
    if (!(toFields(value).dimension instanceof Object)) return value;
    const previousKeys = currentKeys;
    currentKeys = new Set([...previousKeys, ...listCollectionKeys(value)]);
    return fillSelections(collections, describe, value, previousKeys);
  });
  return filled ?? text;
}

function fillSelections(
  collections: Collections,
  describe: (collection: Collection) => object,
  value: unknown,
  knownKeys: KnownKeys,
): unknown {
  const { dimension, isExcluded, ...others } = toFields(value);
  const savedCollections = Object.keys(toFields(dimension)).flatMap((key) => {
    const collection = findCollection(collections, key);
    return collection ? [{ key, collection }] : [];
  });
  if (savedCollections.length === 0) return value;
  const byKey = <Value>(read: (collection: Collection, key: string) => Value) =>
    Object.fromEntries(savedCollections.map(({ key, collection }) => [key, read(collection, key)]));
  const toCodes = ({ members }: Collection) => members.map(({ hostCode }) => hostCode);
  const sentExclusions = toFields(isExcluded);
  // The tree of collections doesn't say which of them exclude their members. When a user selects one there,
  // the client always sends false.
  const isMemberExcluded = ({ isExclude }: Collection, key: string) => {
    const index = parseCollectionKey(key);
    const isKnown = index !== undefined && knownKeys.has(formatCollectionKey(index));
    return isKnown && key in sentExclusions
      ? sentExclusions[key] === true
      : isExclude || sentExclusions[key] === true;
  };
  return {
    ...others,
    dimension: { ...toFields(dimension), ...byKey(toCodes) },
    isExcluded: { ...sentExclusions, ...byKey(isMemberExcluded) },
    collections: byKey(describe),
  };
}
