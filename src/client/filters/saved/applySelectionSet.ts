import type { Features } from "../../connection/Features.ts";
import { EMPTY_SELECTION, Filter, type FilterSelection } from "../../widgets/Filter.ts";
import { findEquivalentKey, readFilterKey } from "../filterKey.ts";
import type { SelectionSet } from "../selectionSet.ts";
import { toKeyedFilters } from "../selections.ts";

/** Returns the filters of a dashboard with the selections of a saved set. */
export function applySelectionSet(
  filters: readonly Filter[],
  set: SelectionSet,
  features: Features,
): readonly Filter[] {
  const keys = new Map(toKeyedFilters(filters, features).map(([key, filter]) => [filter, key]));
  const known = new Set([...keys.values()].map((key) => findEquivalentKey(set.selections, key)));
  // Add filters that the dashboard doesn't have yet. Servers without `privateCollections` don't support this.
  const missing = features.hasFeature("privateCollections")
    ? Object.entries(set.selections).filter(([key]) => !known.has(key))
    : [];
  return [
    ...filters.map((filter) => applySetToFilter(filter, keys.get(filter), set)),
    ...missing.map(([key, chosen]) => createFilter(key, chosen)),
  ];
}

function applySetToFilter(filter: Filter, key: string | undefined, set: SelectionSet): Filter {
  const { isDateFilter, isPriceFilter, hasOldFormat } = filter;
  if (isDateFilter) return set.date === undefined ? filter : withDateOrPrice(filter, set.date);
  if (isPriceFilter)
    return set.equiv || hasOldFormat ? withDateOrPrice(filter, set.equiv ?? "") : filter;
  const chosen =
    key === undefined ? undefined : set.selections[findEquivalentKey(set.selections, key) ?? key];
  if (key === undefined || (!chosen && !hasOldFormat)) return filter;
  return filter.withSelection(chosen ?? EMPTY_SELECTION);
}

/**
 * Selects a date or price in a filter. An empty value is sent as a member without a name. Otherwise, the
 * server could keep the previous selection.
 */
function withDateOrPrice(filter: Filter, value: string): Filter {
  const { isDateFilter, hasOldFormat } = filter;
  // In the older format, an empty list of members means that no dates are selected.
  const isNothing = value === "" && hasOldFormat && isDateFilter;
  return filter.withMembers(isNothing ? [] : [{ name: value, value }]);
}

/** Creates a filter that the dashboard doesn't have yet. */
function createFilter(key: string, chosen: FilterSelection): Filter {
  const { keyId, dimId, collection } = readFilterKey(key);
  const added = new Filter({
    type: collection ? "collection" : "tempCollection",
    group: "workspace",
    identifier: key,
    keyId,
    dimId,
    collection: collection && { ...collection, keyDimension: { keyId, dimId } },
  });
  return added.withSelection(chosen);
}
