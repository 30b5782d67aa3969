import {
  NOTHING_SENT,
  nameDimensions,
  readStoredSelections,
} from "./filter-sets/storedSelections.ts";
import type { SignedInCall, SignedInRoutes } from "./routing.ts";

export const home: SignedInRoutes = {
  "home/globalFilters": describeGlobalFilters,
};

/** Returns the filters that the user has locked for all dashboards. */
function describeGlobalFilters({ session, state }: SignedInCall): unknown {
  const { globalFilter = readStoredSelections(NOTHING_SENT) } = session.user;
  const keyDimIdToGlobalFilterInfoMap = nameDimensions(state, globalFilter);
  return { globalFilter, keyDimIdToGlobalFilterInfoMap };
}
