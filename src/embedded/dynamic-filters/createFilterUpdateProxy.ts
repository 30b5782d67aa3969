import type { FilterUpdateProxy } from "./FilterHost.ts";
import { hasSameDimension } from "./filterItems.ts";

type FilterSetters = Pick<FilterUpdateProxy, "setFilters" | "setDynamicDateSetup">;

/** Creates the object to which the host page's dialogs pass the selected filters and dates. */
export function createFilterUpdateProxy({
  setFilters,
  setDynamicDateSetup,
}: FilterSetters): FilterUpdateProxy {
  return {
    applySelections: ({ filterItems = [] }, onDone) => {
      setFilters(filterItems);
      onDone?.();
    },
    filtersEqual: (one, other) => one.group === other.group && hasSameDimension(one, other),
    useClientManagedFilters: () => true,
    setDynamicDateSetup,
    setFilters,
  };
}
