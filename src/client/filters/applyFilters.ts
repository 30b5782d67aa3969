import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { Filter } from "../widgets/Filter.ts";
import { type GlobalFilters, globalFields } from "./global/GlobalFilters.ts";
import { isOfDashboard } from "./selections.ts";

/** The fields by which the server recognises that a request applies filters. */
export const APPLYING = { widgetId: undefined, subAction: "applyFilters" };

/**
 * Applies filters to a whole dashboard. If some of them are locked for all dashboards, the change is locked,
 * too.
 */
export async function applyFilters(
  global: GlobalFilters,
  dashboard: Dashboard,
  filters: readonly Filter[],
): Promise<boolean> {
  const locked = await global.follow(dashboard.filters.filter(isOfDashboard), filters);
  if (dashboard.closed.aborted) return false;
  const fields = { ...APPLYING, ...(locked && globalFields(locked)) };
  const undo = locked && global.set && globalFields(global.set);
  const isDone = await dashboard.update(undefined, { filters, fields, undo });
  if (isDone && locked) global.set = locked;
  return isDone;
}
