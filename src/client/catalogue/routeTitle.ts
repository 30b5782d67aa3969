import { decodeUri } from "../../shared/core/links.ts";
import { format } from "../../shared/text/texts.ts";
import type { App } from "../app/App.ts";
import { NEW_DASHBOARD_ID, readReference } from "../dashboard/DashboardReference.ts";
import { nameFromPath } from "./paths.ts";

/**
 * Returns the title of a page that hasn't loaded yet. This is "Dashboards" if the name of the page is
 * unknown.
 */
export function routeTitle(route: string, app: App): string {
  const { catalogue, texts } = app;
  const [name, ...rest] = route.split("/");
  const reference = name === "spawndashboard" ? (rest[0] ?? "") : rest.join("/");
  if (name === "search") return format(texts.SEARCH_RESULTS_FOR, decodeUri(reference) ?? reference);
  const parsedReference = readReference(reference);
  if (!parsedReference) return nameFromPath(decodeUri(reference) ?? "") || texts.DASHBOARDS;
  if (parsedReference.id === NEW_DASHBOARD_ID) return texts.EXPLORE;
  if (typeof parsedReference.dashboard === "string") return parsedReference.dashboard;
  const known = [...catalogue.userDashboards.entries, ...catalogue.listing.entries];
  return known.find(({ id }) => id !== "" && id === parsedReference.id)?.name ?? texts.DASHBOARDS;
}
