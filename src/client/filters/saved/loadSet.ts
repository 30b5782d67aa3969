import type { Features } from "../../connection/Features.ts";
import { ALL_PASS, type Chosen, Filter } from "../../widgets/Filter.ts";
import { findKey, readFilterKey } from "../filterKey.ts";
import type { SelectionSet } from "../selectionSet.ts";
import { listKeyed } from "../selections.ts";

/** Returns the filters of a dashboard with the choices of a saved set. */
export function loadSet(
  filters: readonly Filter[],
  set: SelectionSet,
  features: Features,
): readonly Filter[] {
  const keys = new Map(listKeyed(filters, features).map(([key, filter]) => [filter, key]));
  const known = new Set([...keys.values()].map((key) => findKey(set.chosen, key)));
  // Without `privateCollections`, a dashboard can only be filtered by its own filters.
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

/** Also sends an empty choice. Otherwise, the server could keep the previous one. */
function choose(filter: Filter, value: string): Filter {
  const { isOfDates, isOld } = filter;
  // In the older format, there is no value for an empty choice of dates.
  const isNothing = value === "" && isOld && isOfDates;
  return filter.choosing(isNothing ? [] : [{ name: value, value }]);
}

/** Creates a filter that the dashboard doesn't have yet. */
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
