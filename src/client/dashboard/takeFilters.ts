import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { listFilters, readFilters } from "../filters/readFilters.ts";
import { readSelections } from "../filters/selections.ts";
import { keepWritten } from "../filters/wholeChoices.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardResponse } from "./DashboardResponse.ts";

/** Applies the filters of the answer that opened the dashboard. `selections` were sent with its request. */
export function takeFirstFilters(
  app: App,
  dashboard: Dashboard,
  response: DashboardResponse,
  selections: RequestFields,
): void {
  const { features } = dashboard;
  const told = Object.values(readSelections(selections)).flatMap(({ members }) => members);
  takeFilters(
    app,
    dashboard,
    listFilters(response, features.hasFeature("privateCollections")),
    told.map(({ value }) => value),
  );
  keepWritten(dashboard.filters, selections, features);
}

/** Applies the filters of an answer, if it contains any. */
export function takeFilters(
  app: App,
  dashboard: Dashboard,
  response: DashboardResponse,
  sent: readonly unknown[] = dashboard.filters.flatMap(({ chosen }) =>
    chosen.map(({ value }) => value),
  ),
): void {
  const { features, isOffline, texts } = dashboard;
  // The filter sets in a copy may be outdated, or those of another user.
  if (!isOffline) app.filters.saved.refill(response.userFilterSets);
  const filters = readFilters(response, features.hasFeature("privateCollections"), texts, sent);
  if (!filters) return;
  dashboard.filters = filters;
  dashboard.description = { ...dashboard.description, ...pickFilters(response) };
}

/**
 * Returns the filters as the server has sent them, because copies on the device store them in this format.
 */
function pickFilters({ filterList, filters, equivFilter, dateFilter }: DashboardResponse) {
  const given = Object.entries({ filterList, filters, equivFilter, dateFilter });
  return Object.fromEntries(given.filter(([, value]) => value !== undefined));
}
