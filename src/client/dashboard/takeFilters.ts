import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { listFilters, readFilters } from "../filters/readFilters.ts";
import { readSelections } from "../filters/selections.ts";
import { keepWritten } from "../filters/wholeChoices.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardResponse } from "./DashboardResponse.ts";

/** Takes over the filters with which a dashboard opens, for which these selections were sent. */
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

/** Takes over the filters of an answer, if it speaks of any. */
export function takeFilters(
  app: App,
  dashboard: Dashboard,
  response: DashboardResponse,
  sent: readonly unknown[] = dashboard.filters.flatMap(({ chosen }) =>
    chosen.map(({ value }) => value),
  ),
): void {
  const { features, isOffline, texts } = dashboard;
  // A copy knows those of the day on which it was saved, and maybe of somebody else.
  if (!isOffline) app.filters.saved.refill(response.userFilterSets);
  const filters = readFilters(response, features.hasFeature("privateCollections"), texts, sent);
  if (!filters) return;
  dashboard.filters = filters;
  dashboard.description = { ...dashboard.description, ...pickFilters(response) };
}

/** As the server describes them, for whoever keeps the dashboard. */
function pickFilters({ filterList, filters, equivFilter, dateFilter }: DashboardResponse) {
  const given = Object.entries({ filterList, filters, equivFilter, dateFilter });
  return Object.fromEntries(given.filter(([, value]) => value !== undefined));
}
