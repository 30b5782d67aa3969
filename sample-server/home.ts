import {
  listDimensionNames,
  NO_SELECTIONS,
  readStoredSelections,
} from "./filter-sets/storedSelections.ts";
import type { SignedInCall, SignedInRoutes } from "./routing.ts";

export const homeRoutes: SignedInRoutes = {
  "home/globalFilters": describeGlobalFilters,
};

/** Returns the filters that the user has locked for all dashboards. */
function describeGlobalFilters({ session, state }: SignedInCall): unknown {
  const { globalFilter = readStoredSelections(NO_SELECTIONS) } = session.user;
  const keyDimIdToGlobalFilterInfoMap = listDimensionNames(state, globalFilter);
  return { globalFilter, keyDimIdToGlobalFilterInfoMap };
}
