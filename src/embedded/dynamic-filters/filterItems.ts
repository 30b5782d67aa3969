import type { JsonObject } from "../../shared/core/json.ts";
import { isSameId } from "../host/HostApi.ts";
import { removeEmphasisTags } from "../text/removeEmphasisTags.ts";

/** A filter in the page's format: selected members, a saved collection, or a dynamic filter. */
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
    /** Only exists if the filter was never saved. */
    readonly criteriaFormula?: unknown;
    readonly formulaString?: string;
  } | null;
  readonly selected?: boolean;
}

/** The `dimId` of a filter that has a key, but no dimension. Some pages leave out the field instead. */
const NO_DIMENSION = -1;

export function hasSameDimension(one: FilterItem, other: FilterItem): boolean {
  return (
    isSameId(one.keyId, other.keyId) &&
    isSameId(one.dimId ?? NO_DIMENSION, other.dimId ?? NO_DIMENSION)
  );
}

/**
 * Whether both are the same filter. A filter that was never saved has no id, so it only equals itself and the
 * page's copies of it.
 */
export function referToSameFilter(one: FilterItem, other: FilterItem): boolean {
  const { filterTreeFilter: rules } = one;
  if (one === other || (rules && rules === other.filterTreeFilter)) return true;
  const isAnonymous = one.collectionSubType === "anonymous";
  if (isAnonymous || other.collectionSubType === "anonymous") {
    return one.collectionSubType === other.collectionSubType && hasSameDimension(one, other);
  }
  const idOf = ({ collection, filterTreeFilter }: FilterItem) =>
    collection ? collection.id : filterTreeFilter?.filterId;
  const id = idOf(one) ?? "";
  const isSameNumber = id !== "" && isSameId(id, idOf(other));
  return !one.collection === !other.collection && isSameNumber && !isSavedElsewhere(one, other);
}

/**
 * Filters in different categories may have the same id. If one of the filters lacks a part of the path, this
 * part counts as the same.
 */
function isSavedElsewhere(one: FilterItem, other: FilterItem): boolean {
  const otherPath = savedPathOf(other);
  return savedPathOf(one).some(
    (id, part) => id != null && otherPath[part] != null && !isSameId(id, otherPath[part]),
  );
}

/**
 * Returns the ids of the category, key and dimension in which a filter is saved. For a dynamic filter, this
 * is only the category, because its key may have changed.
 */
function savedPathOf({ collection, filterTreeFilter, keyId, dimId, categoryId }: FilterItem) {
  return collection
    ? [collection.categoryId ?? categoryId, keyId, dimId]
    : [filterTreeFilter?.categoryId || undefined];
}

/** Adds or replaces the given filters, but removes those without `selected: true`. All other filters stay. */
export function mergeFilterItems(
  items: readonly FilterItem[],
  changes: readonly FilterItem[],
): readonly FilterItem[] {
  const others = items.filter((item) => !changes.some((other) => referToSameFilter(item, other)));
  return [...others, ...changes.filter(({ selected }) => selected === true)].map((item) => ({
    ...toIncludedFilter(item),
    isFilterOnDynamic: true,
  }));
}

export function toIncludedFilter(item: FilterItem): FilterItem {
  return { ...item, group: "includedFilters" };
}

export function filterLabelOf(item: FilterItem): string {
  const name = removeEmphasisTags(String(item.name ?? ""));
  if (item.collectionSubType === "anonymous") {
    const count = Array.isArray(item.members) ? item.members.length : 0;
    // Some filters have a key, but no dimension.
    return `${item.dimensionDescription || item.keyDescription || name} (${count})`;
  }
  return String(item.collectionName || item.collectionListDisplayText || name);
}
