import { decodeJson, isObject, type JsonObject, parseJson } from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { readStoredLayout, type StoredLayout } from "../layouts/slots/layoutTypes.ts";

/** The dashboard to open, as a link, a route or a tap describes it. */
export interface DashboardReference extends JsonObject {
  readonly id?: string;
  /** The widget to show first, and how to show it. */
  readonly showWidget?: number;
  readonly widgetMode?: string;
  readonly isWidgetMaximized?: boolean;
  /**
   * The widget to explore, in place of opening the dashboard. A negative id stands for the whole dashboard.
   */
  readonly spawnedWidgetId?: number | string;
  /** The parameters of the widgets, by their ids. */
  readonly spawnedWidgetParams?: JsonObject;
  /** The alert that led to the dashboard. */
  readonly widgetAlert?: JsonObject;
}

const DASHBOARD_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
/** The query of a link, with or without a leading "&". */
const LINK_QUERY = /^&?(?:dashboard|id)=/;
/** The id of all dashboards that were never saved. */
export const NEW_DASHBOARD_ID = "00000000-0000-0000-0000-000000000000";

/** The fields that are sent to the server. The client uses all others itself. */
const REQUEST_FIELDS = [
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
/** Only sent with the request that opens the dashboard. */
const FIRST_REQUEST_FIELDS = [
  "widgetStates",
  "filteredSelections",
  "useEncodedHostCodes",
  "filters",
  "workspaceFilters",
];

/** Reads a reference in any of its formats. Returns undefined for the path of a folder. */
export function readReference(reference: string): DashboardReference | undefined {
  if (DASHBOARD_ID.test(reference)) return { id: reference };
  if (LINK_QUERY.test(reference)) return readQuery(parseDashboardUrl(reference));
  const record = readJsonReference(reference);
  if (record) return record;
  return reference.endsWith(".dash") ? { sharedDashboardFile: reference } : undefined;
}

/** Returns a reference in the format for addresses. */
export function writeReference(wanted: DashboardReference): string {
  return encodeURIComponent(JSON.stringify(wanted));
}

/** Replaces the path or name in a reference by the id, and keeps the rest. */
export function writeReferenceById(wanted: DashboardReference, id: string): string {
  const names = { path: undefined, dashboard: undefined, categoryId: undefined, type: undefined };
  return writeReference({ ...wanted, ...names, id });
}

/** Returns the fields of the request that opens the dashboard. */
export function referenceToFields(wanted: DashboardReference): RequestFields {
  const { showWidget, widgetMode: mode, isWidgetMaximized } = wanted;
  if (typeof showWidget !== "number") return pickRequestFields(wanted, REQUEST_FIELDS);
  const state = {
    id: Math.trunc(showWidget),
    isActive: true,
    mode,
    isMaximized: isWidgetMaximized === true,
  };
  return pickRequestFields({ ...wanted, widgetStates: JSON.stringify([state]) }, REQUEST_FIELDS);
}

/**
 * Returns the fields that identify the dashboard in later requests. It may have been opened by a path or
 * name, not by its id.
 */
export function identifyingFieldsOf(wanted: DashboardReference): RequestFields {
  return pickRequestFields(
    wanted,
    REQUEST_FIELDS.filter((name) => !FIRST_REQUEST_FIELDS.includes(name)),
  );
}

/**
 * Returns the layout if the dashboard is opened as a preview, before the layout is saved. Servers need not
 * send it back.
 */
export function previewedLayout(wanted: DashboardReference): StoredLayout | undefined {
  const { layout, preview } = identifyingFieldsOf(wanted);
  return preview === "true" ? readStoredLayout(parseJson(String(layout))) : undefined;
}

function pickRequestFields(wanted: DashboardReference, names: readonly string[]): RequestFields {
  const fields = names.flatMap((name) => {
    const value = Object.hasOwn(wanted, name) ? wanted[name] : undefined;
    if (value === undefined || value === null) return [];
    return [[name, typeof value === "object" ? JSON.stringify(value) : String(value)]];
  });
  return Object.fromEntries(fields);
}

function readQuery(query: { readonly [key: string]: string }): DashboardReference {
  const { id, dashboard, categoryId, dbType, filters, filterSelections, useEncodedHostCodes } =
    query;
  return withoutUndefined({
    ...(dashboard === undefined ? { id } : { dashboard, categoryId, type: dbType }),
    filters,
    filteredSelections: filterSelections,
    useEncodedHostCodes,
  });
}

function withoutUndefined(record: JsonObject): DashboardReference {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));
}

function readJsonReference(reference: string): DashboardReference | undefined {
  const record = decodeJson(reference);
  return isObject(record) ? record : undefined;
}

/**
 * Reads the query of a link to a dashboard. In its lists of filters, selections and exclusions, entries at
 * the same position belong together. Filters that select nothing are removed from all three.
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
