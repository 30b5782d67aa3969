import type { App } from "../app/App.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { restoreStoredSelections } from "../filters/completeSelections.ts";
import { addMissingFilterList, readFilters } from "../filters/readFilters.ts";
import { readSelections } from "../filters/selections.ts";
import type { Dashboard } from "./Dashboard.ts";
import type { DashboardResponse } from "./DashboardResponse.ts";

/**
 * Reads the filters from the answer that has opened the dashboard. `selections` were sent with its request.
 */
export function applyInitialFilters(
  app: App,
  dashboard: Dashboard,
  response: DashboardResponse,
  selections: RequestFields,
): void {
  const { features } = dashboard;
  const sentMembers = Object.values(readSelections(selections)).flatMap(({ members }) => members);
  applyAnswerFilters(
    app,
    dashboard,
    addMissingFilterList(response, features.hasFeature("privateCollections")),
    sentMembers.map(({ value }) => value),
  );
  restoreStoredSelections(dashboard.filters, selections, features);
}

/**
 * Reads the filters from an answer, if it contains any. `sent` are the host codes that the request has sent,
 * and which must not be decoded.
 */
export function applyAnswerFilters(
  app: App,
  dashboard: Dashboard,
  response: DashboardResponse,
  sent: readonly unknown[] = dashboard.filters.flatMap(({ chosenMembers }) =>
    chosenMembers.map(({ value }) => value),
  ),
): void {
  const { features, isOffline, texts } = dashboard;
  // The filter sets in an offline copy may be outdated, or belong to another user.
  if (!isOffline) app.filters.savedSets.updateListFrom(response.userFilterSets);
  const filters = readFilters(response, features.hasFeature("privateCollections"), texts, sent);
  if (!filters) return;
  dashboard.filters = filters;
  dashboard.description = { ...dashboard.description, ...pickFilterFields(response) };
}

/** Returns the filters in the server's format, in which offline copies of dashboards store them. */
function pickFilterFields({ filterList, filters, equivFilter, dateFilter }: DashboardResponse) {
  const filterFields = Object.entries({ filterList, filters, equivFilter, dateFilter });
  return Object.fromEntries(filterFields.filter(([, value]) => value !== undefined));
}
