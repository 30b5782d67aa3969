import type { SignedInRoutes } from "./routing.ts";

/** The filters that a user has locked for all dashboards. */
export const home: SignedInRoutes = {
  "home/globalFilters": () => ({
    globalFilter: {
      dimensionSelections: {},
      equivSelection: "",
      dateSelection: "",
      excludeMap: {},
    },
    keyDimIdToGlobalFilterInfoMap: {},
  }),
};
