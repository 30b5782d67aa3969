import type { Dashboard } from "../dashboard/Dashboard.ts";
import type { Filter } from "../widgets/Filter.ts";
import { type GlobalFilters, globalFields } from "./global/GlobalFilters.ts";
import { isOfDashboard } from "./selections.ts";

/** What tells the server that filters are applied. */
export const APPLYING = { widgetId: undefined, subAction: "applyFilters" };

/** Filters a whole dashboard. Those that are locked for all dashboards follow. */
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
