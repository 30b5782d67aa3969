import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { Filter } from "../widgets/Filter.ts";
import { type GlobalFilters, globalFilterFields } from "./global/GlobalFilters.ts";
import { isDashboardFilter } from "./selections.ts";

/** The fields by which the server recognises a request that applies filters. */
export const APPLY_FILTERS_FIELDS = { subAction: "applyFilters" };

/**
 * Applies filters to a whole dashboard. If some of them are locked for all dashboards, also updates the
 * locked filters.
 */
export async function applyFilters(
  globalFilters: GlobalFilters,
  dashboard: Dashboard,
  filters: readonly Filter[],
): Promise<boolean> {
  const locked = await globalFilters.lockedSetAfterChange(
    dashboard.filters.filter(isDashboardFilter),
    filters,
  );
  if (dashboard.closed.aborted) return false;
  const fields = { ...APPLY_FILTERS_FIELDS, ...(locked && globalFilterFields(locked)) };
  const undo = locked && globalFilters.lockedSet && globalFilterFields(globalFilters.lockedSet);
  const isDone = await dashboard.update(undefined, { filters, fields, undo });
  if (isDone && locked) globalFilters.lockedSet = locked;
  return isDone;
}
