import { parse, toFields } from "../widgets/json.ts";
import type { Collection, Collections } from "./Collections.ts";

/** What a client has selected as one, of which only what was saved has an id. */
export interface Index {
  readonly keyId: number;
  readonly dimId?: number | undefined;
  readonly id?: number | undefined;
  /** The dates of a widget that it belongs to. */
  readonly dateSetupId?: string | undefined;
  /** Keeps apart what was not saved. */
  readonly mark?: string | undefined;
}

/** By this name, clients tell it from the other things that they have selected. */
export function writeIndex({ keyId, dimId, id, dateSetupId, mark }: Index): string {
  const dimension = dimId !== undefined && dimId >= 0 ? dimId : null;
  const ending = [dateSetupId && `date-${dateSetupId}`, mark].filter((part) => part);
  return ["collection", keyId, dimension, id ?? null, ...ending].map(String).join("_");
}

/** Reads an index, or the four ids that a client writes as long as it has not learned the index. */
export function readIndex(name: string): Index | undefined {
  const [, keyId, dimId, id, dateSetupId, mark] =
    name.match(/^collection_(\d+)_(\d+|null)_(\d+|null)(?:_date-([^_]+))?(?:_(\w+))?$/) ??
    name.match(/^(\d+) (-?\d+) (\d+) -?\d+$/) ??
    [];
  if (keyId === undefined) return undefined;
  return { keyId: Number(keyId), dimId: toId(dimId), id: toId(id), dateSetupId, mark };
}

function toId(text: string | undefined): number | undefined {
  const id = Number(text);
  return id >= 0 ? id : undefined;
}

export function findCollection(collections: Collections, key: string): Collection | undefined {
  const found = collections.find(readIndex(key)?.id);
  return found?.type === "collection" ? found : undefined;
}

/** Writes what is known of saved collections into what a client has selected, wherever that stands. */
export function fillIn(
  collections: Collections,
  categories: readonly { readonly id: number; readonly name: string }[],
  text: string,
): string {
  const describe = ({ id, categoryId, isDynamic, name }: Collection) => {
    const category = categories.find((each) => each.id === categoryId)?.name;
    return { id, categoryId, isDynamic, name, category };
  };
  const filled = JSON.stringify(parse(text), (_, value) =>
    toFields(value).dimension instanceof Object
      ? fillSelections(collections, describe, value)
      : value,
  );
  return filled ?? text;
}

function fillSelections(
  collections: Collections,
  describe: (collection: Collection) => object,
  value: unknown,
): unknown {
  const { dimension, isExcluded, ...others } = toFields(value);
  const found = Object.keys(toFields(dimension)).flatMap((key) => {
    const collection = findCollection(collections, key);
    return collection ? [{ key, collection }] : [];
  });
  if (found.length === 0) return value;
  const byKey = <Value>(read: (collection: Collection) => Value) =>
    Object.fromEntries(found.map(({ key, collection }) => [key, read(collection)]));
  const toCodes = ({ members }: Collection) => members.map(({ hostCode }) => hostCode);
  return {
    ...others,
    dimension: { ...toFields(dimension), ...byKey(toCodes) },
    isExcluded: { ...toFields(isExcluded), ...byKey(({ isExclude }) => isExclude) },
    collections: byKey(describe),
  };
}
