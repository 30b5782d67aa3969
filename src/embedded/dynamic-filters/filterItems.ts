import type { JsonObject } from "../../shared/core/json.ts";
import { isSameId } from "../host/HostApi.ts";
import { withoutMarks } from "../text/withoutMarks.ts";

/** A filter as the page knows it: chosen members, a saved collection, or rules like ours. */
export interface FilterItem extends JsonObject {
  readonly keyId?: unknown;
  readonly dimId?: unknown;
  readonly collectionSubType?: string;
  readonly collection?: {
    readonly id?: unknown;
    readonly name?: unknown;
    readonly categoryId?: unknown;
  } | null;
  readonly filterTreeFilter?: {
    readonly filterId?: unknown;
    readonly categoryId?: unknown;
    /** Of one that was never saved. */
    readonly criteriaFormula?: unknown;
    readonly formulaString?: string;
  } | null;
  readonly selected?: boolean;
}

/** Pages may as well leave it out. */
const NO_DIMENSION = -1;

export function isOfSameDimension(one: FilterItem, other: FilterItem): boolean {
  return (
    isSameId(one.keyId, other.keyId) &&
    isSameId(one.dimId ?? NO_DIMENSION, other.dimId ?? NO_DIMENSION)
  );
}

/** One that was never saved has no id, and is the same as itself alone, or as a page's copy of it. */
export function isSameFilter(one: FilterItem, other: FilterItem): boolean {
  const { filterTreeFilter: rules } = one;
  if (one === other || (rules && rules === other.filterTreeFilter)) return true;
  const isAnonymous = one.collectionSubType === "anonymous";
  if (isAnonymous || other.collectionSubType === "anonymous") {
    return one.collectionSubType === other.collectionSubType && isOfSameDimension(one, other);
  }
  const idOf = ({ collection, filterTreeFilter }: FilterItem) =>
    collection ? collection.id : filterTreeFilter?.filterId;
  const id = idOf(one) ?? "";
  const isSameNumber = id !== "" && isSameId(id, idOf(other));
  return !one.collection === !other.collection && isSameNumber && !isSavedElsewhere(one, other);
}

/** Each place may have numbers of its own for what is saved there. Pages may leave out parts of it. */
function isSavedElsewhere(one: FilterItem, other: FilterItem): boolean {
  const places = placeOf(other);
  return placeOf(one).some(
    (id, part) => id != null && places[part] != null && !isSameId(id, places[part]),
  );
}

/** Rules may be about another key by now, and have no category until they are saved. */
function placeOf({ collection, filterTreeFilter, keyId, dimId, categoryId }: FilterItem) {
  return collection
    ? [collection.categoryId ?? categoryId, keyId, dimId]
    : [filterTreeFilter?.categoryId || undefined];
}

/** Of those that are given, the selected ones are added or replaced, and the others go. */
export function mergeItems(
  items: readonly FilterItem[],
  given: readonly FilterItem[],
): readonly FilterItem[] {
  const others = items.filter((item) => !given.some((other) => isSameFilter(item, other)));
  return [...others, ...given.filter(({ selected }) => selected === true)].map((item) => ({
    ...includeItem(item),
    isFilterOnDynamic: true,
  }));
}

/** As one that the dynamic filter itself brings along. */
export function includeItem(item: FilterItem): FilterItem {
  return { ...item, group: "includedFilters" };
}

export function nameItem(item: FilterItem): string {
  const name = withoutMarks(String(item.name ?? ""));
  if (item.collectionSubType === "anonymous") {
    const count = Array.isArray(item.members) ? item.members.length : 0;
    // One about a key itself has no dimension.
    return `${item.dimensionDescription || item.keyDescription || name} (${count})`;
  }
  return String(item.collectionName || item.collectionListDisplayText || name);
}
