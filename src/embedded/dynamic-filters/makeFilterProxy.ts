import type { FilterUpdateProxy } from "./FilterHost.ts";
import { isOfSameDimension } from "./filterItems.ts";

type Takers = Pick<FilterUpdateProxy, "setFilters" | "setDynamicDateSetup">;

/** Lets the page's dialogs for filters hand on what is chosen in them. */
export function makeFilterProxy({ setFilters, setDynamicDateSetup }: Takers): FilterUpdateProxy {
  return {
    applySelections: ({ filterItems = [] }, onDone) => {
      setFilters(filterItems);
      onDone?.();
    },
    filtersEqual: (one, other) => one.group === other.group && isOfSameDimension(one, other),
    useClientManagedFilters: () => true,
    setDynamicDateSetup,
    setFilters,
  };
}
