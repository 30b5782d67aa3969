import type { SignedInCall, SignedInRoutes } from "./routing.ts";
import { nameDimensions, readStoredSelections } from "./storedSelections.ts";

export const home: SignedInRoutes = {
  "home/globalFilters": describeGlobalFilters,
};

/** The filters that a user has locked for all dashboards. */
function describeGlobalFilters({ session, state }: SignedInCall): unknown {
  const { globalFilter = readStoredSelections({}) } = session.user;
  const keyDimIdToGlobalFilterInfoMap = nameDimensions(state, globalFilter);
  return { globalFilter, keyDimIdToGlobalFilterInfoMap };
}
