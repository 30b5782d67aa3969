import type { Features } from "../../connection/Features.ts";
import { ALL_PASS, type Chosen, Filter } from "../../widgets/Filter.ts";
import { findKey, readFilterKey } from "../filterKey.ts";
import type { SelectionSet } from "../selectionSet.ts";
import { listKeyed } from "../selections.ts";

/** The filters of a dashboard with the selections of a kept set. */
export function loadSet(
  filters: readonly Filter[],
  set: SelectionSet,
  features: Features,
): readonly Filter[] {
  const keys = new Map(listKeyed(filters, features).map(([key, filter]) => [filter, key]));
  const known = new Set([...keys.values()].map((key) => findKey(set.chosen, key)));
  // Without collections, a dashboard is filtered by nothing but what it offers.
  const missing = features.hasFeature("privateCollections")
    ? Object.entries(set.chosen).filter(([key]) => !known.has(key))
    : [];
  return [
    ...filters.map((filter) => load(filter, keys.get(filter), set)),
    ...missing.map(([key, chosen]) => add(key, chosen)),
  ];
}

function load(filter: Filter, key: string | undefined, set: SelectionSet): Filter {
  const { isOfDates, isOfPrices, isOld } = filter;
  if (isOfDates) return set.date === undefined ? filter : choose(filter, set.date);
  if (isOfPrices) return set.equiv || isOld ? choose(filter, set.equiv ?? "") : filter;
  const chosen = key === undefined ? undefined : set.chosen[findKey(set.chosen, key) ?? key];
  if (key === undefined || (!chosen && !isOld)) return filter;
  return filter.selecting(chosen ?? ALL_PASS);
}

/** The server is told of an empty choice, too: otherwise the one before could go on there. */
function choose(filter: Filter, value: string): Filter {
  const { isOfDates, isOld } = filter;
  // In the older form, each of the dates on offer has a value.
  const isNothing = value === "" && isOld && isOfDates;
  return filter.choosing(isNothing ? [] : [{ name: value, value }]);
}

/** The dashboard has no such filter yet. */
function add(key: string, chosen: Chosen): Filter {
  const { keyId, dimId, collection } = readFilterKey(key);
  const added = new Filter({
    type: collection ? "collection" : "tempCollection",
    group: "workspace",
    identifier: key,
    keyId,
    dimId,
    collection: collection && { ...collection, keyDimension: { keyId, dimId } },
  });
  return added.selecting(chosen);
}
