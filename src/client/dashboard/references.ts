import { decodeJson, isObject, type JsonObject, parseJson } from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { readStoredLayout, type StoredLayout } from "../layouts/slots/layoutTypes.ts";

/** What a link, a route or a tap says of the dashboard that it wants opened. */
export interface DashboardToOpen extends JsonObject {
  readonly id?: string;
  /** The widget that is to be in front, and how it is to show. */
  readonly showWidget?: number;
  readonly widgetMode?: string;
  readonly isWidgetMaximized?: boolean;
  /** It is to be explored, from this widget on or, below 0, whole. */
  readonly spawnedWidgetId?: number | string;
  /** What was done to its widgets, by their ids. */
  readonly spawnedWidgetParams?: JsonObject;
  /** The message that led to the dashboard. */
  readonly widgetAlert?: JsonObject;
}

const DASHBOARD_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
/** The query of a link, with or without the "&" that joins it to others. */
const QUERY = /^&?(?:dashboard|id)=/;
/** Stands for a dashboard that does not exist yet. */
export const NEW_DASHBOARD_ID = "00000000-0000-0000-0000-000000000000";

/** What travels to the server; all else in a link is for the client alone. */
const SENT = [
  "dashboard",
  "categoryId",
  "id",
  "type",
  "sharedDashboardFile",
  "dashboardFile",
  "filteredSelections",
  "useEncodedHostCodes",
  "filterValues",
  "filters",
  "widgetStates",
  "isWidgetMaximized",
  "widgetMode",
  "preview",
  "layout",
  "path",
  "widgetAlert",
  "workspaceFilters",
];
/** Only the request that opens the dashboard carries these. */
const SENT_ONCE = [
  "widgetStates",
  "filteredSelections",
  "useEncodedHostCodes",
  "filters",
  "workspaceFilters",
];

/** Reads a reference in any of its forms; undefined for the path of a folder. */
export function readReference(reference: string): DashboardToOpen | undefined {
  if (DASHBOARD_ID.test(reference)) return { id: reference };
  if (QUERY.test(reference)) return readQuery(parseDashboardUrl(reference));
  const record = readRecord(reference);
  if (record) return record;
  return reference.endsWith(".dash") ? { sharedDashboardFile: reference } : undefined;
}

/** A reference as it stands in addresses. */
export function writeReference(wanted: DashboardToOpen): string {
  return encodeURIComponent(JSON.stringify(wanted));
}

/** Names by its id what was wanted by its path or name. All else that was wanted stays. */
export function writeById(wanted: DashboardToOpen, id: string): string {
  const names = { path: undefined, dashboard: undefined, categoryId: undefined, type: undefined };
  return writeReference({ ...wanted, ...names, id });
}

/** The fields of the request that opens the dashboard. */
export function fieldsToOpen(wanted: DashboardToOpen): RequestFields {
  const { showWidget, widgetMode: mode, isWidgetMaximized } = wanted;
  if (typeof showWidget !== "number") return toFields(wanted, SENT);
  const state = {
    id: Math.trunc(showWidget),
    isActive: true,
    mode,
    isMaximized: isWidgetMaximized === true,
  };
  return toFields({ ...wanted, widgetStates: JSON.stringify([state]) }, SENT);
}

/** The fields by which later requests still name a dashboard that was not opened by its id. */
export function fieldsToName(wanted: DashboardToOpen): RequestFields {
  return toFields(
    wanted,
    SENT.filter((name) => !SENT_ONCE.includes(name)),
  );
}

/** The layout that is to be looked at before it is saved. Servers need not repeat it. */
export function previewedLayout(wanted: DashboardToOpen): StoredLayout | undefined {
  const { layout, preview } = fieldsToName(wanted);
  return preview === "true" ? readStoredLayout(parseJson(String(layout))) : undefined;
}

function toFields(wanted: DashboardToOpen, names: readonly string[]): RequestFields {
  const fields = names.flatMap((name) => {
    const value = Object.hasOwn(wanted, name) ? wanted[name] : undefined;
    if (value === undefined || value === null) return [];
    return [[name, typeof value === "object" ? JSON.stringify(value) : String(value)]];
  });
  return Object.fromEntries(fields);
}

function readQuery(query: { readonly [key: string]: string }): DashboardToOpen {
  const { id, dashboard, categoryId, dbType, filters, filterSelections, useEncodedHostCodes } =
    query;
  return withoutGaps({
    ...(dashboard === undefined ? { id } : { dashboard, categoryId, type: dbType }),
    filters,
    filteredSelections: filterSelections,
    useEncodedHostCodes,
  });
}

function withoutGaps(record: JsonObject): DashboardToOpen {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));
}

function readRecord(reference: string): DashboardToOpen | undefined {
  const record = decodeJson(reference);
  return isObject(record) ? record : undefined;
}

/**
 * Reads the query of a link to a dashboard. Its filters, their selections and exclusions pair up by
 * position; they come back in a fixed order, without filters that select nothing.
 */
export function parseDashboardUrl(query: string): { readonly [key: string]: string } {
  const { filters, filterSelections, filterExclusions, ...others } = Object.fromEntries(
    new URLSearchParams(query),
  );
  const exclusions = split(filterExclusions, ",");
  const selections = split(filterSelections, "|");
  const byFilter: { [filter: string]: { selected: string; exclusion: string } } = {};
  for (const [index, filter] of split(filters, ",").entries()) {
    const selected = split(selections[index], ",").sort().join(",");
    if (selected) byFilter[filter] = { selected, exclusion: exclusions[index] || "0" };
  }
  const found = Object.values(byFilter);
  if (found.length === 0) return others;
  return {
    ...others,
    filters: Object.keys(byFilter).join(","),
    filterSelections: found.map(({ selected }) => selected).join("|"),
    filterExclusions: found.map(({ exclusion }) => exclusion).join(","),
  };
}

function split(text: string | undefined, separator: string): string[] {
  return text ? text.split(separator) : [];
}
