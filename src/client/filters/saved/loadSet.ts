import type { Features } from "../../connection/Features.ts";
import { Filter } from "../../widgets/Filter.ts";
import { readFilterKey } from "../filterKey.ts";
import type { SelectionSet } from "../selectionSet.ts";
import { listKeyed } from "../selections.ts";

/** The filters of a dashboard with the selections of a kept set. */
export function loadSet(
  filters: readonly Filter[],
  set: SelectionSet,
  features: Features,
): readonly Filter[] {
  const keys = new Map(listKeyed(filters, features).map(([key, filter]) => [filter, key]));
  const known = new Set(keys.values());
  // Older servers filter a dashboard by nothing but what it offers.
  const missing = features.hasFeature("privateCollections")
    ? Object.keys(set.members).filter((key) => !known.has(key))
    : [];
  return [
    ...filters.map((filter) => load(filter, keys.get(filter), set)),
    ...missing.map((key) => add(key, set)),
  ];
}

function load(filter: Filter, key: string | undefined, set: SelectionSet): Filter {
  const { isOfDates, isOfPrices, isOld } = filter;
  if (isOfDates) return set.date === undefined ? filter : choose(filter, set.date);
  if (isOfPrices) return set.equiv || isOld ? choose(filter, set.equiv ?? "") : filter;
  const members = key === undefined ? undefined : set.members[key];
  if (key === undefined || (!members && !isOld)) return filter;
  return filter.selecting(members ?? [], set.excluded[filter.keyText] ?? false);
}

function choose(filter: Filter, value: string): Filter {
  return filter.selecting(value === "" ? [] : [{ name: value, value }]);
}

/** The dashboard has no such filter yet. */
function add(key: string, { excluded, members }: SelectionSet): Filter {
  const { keyId, dimId, collection } = readFilterKey(key);
  return new Filter({
    type: collection ? "collection" : "tempCollection",
    group: "workspace",
    identifier: key,
    keyId,
    dimId,
    members: members[key],
    isExclude: excluded[key],
    collection: collection && { ...collection, keyDimension: { keyId, dimId } },
  });
}
