import {
  isObject,
  type JsonObject,
  parseJson,
  parseUriEncodedJson,
} from "../../shared/core/json.ts";
import type { RequestFields } from "../connection/Connection.ts";
import { readStoredLayout, type StoredLayout } from "../layouts/slots/layoutTypes.ts";

/** Describes which dashboard to open. Created from a link, a route or a tap. */
export interface DashboardReference extends JsonObject {
  readonly id?: string;
  /** The id of the widget that a link opens. The next two fields say how this widget is shown. */
  readonly showWidget?: number;
  readonly widgetMode?: string;
  readonly isWidgetMaximized?: boolean;
  /**
   * The widget to explore. If set, the dashboard itself is not opened. A negative id stands for the whole
   * dashboard.
   */
  readonly spawnedWidgetId?: number | string;
  /** The parameters of the widgets to explore, by their ids. */
  readonly spawnedWidgetParams?: JsonObject;
  /** The alert from which the user has opened the dashboard. */
  readonly widgetAlert?: JsonObject;
}

const DASHBOARD_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
/** The query of a link, such as "id=…" or "&dashboard=…". */
const LINK_QUERY = /^&?(?:dashboard|id)=/;
/** All dashboards that were never saved have this id. */
export const NEW_DASHBOARD_ID = "00000000-0000-0000-0000-000000000000";

/**
 * The fields of a `DashboardReference` that are sent to the server. The client uses the other fields itself.
 */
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
const OPENING_REQUEST_FIELDS = [
  "widgetStates",
  "filteredSelections",
  "useEncodedHostCodes",
  "filters",
  "workspaceFilters",
];

/**
 * Reads an id, the query of a link, an encoded `DashboardReference`, or a shared file such as "abc.dash".
 * Returns undefined for the path of a folder.
 */
export function readReference(reference: string): DashboardReference | undefined {
  if (DASHBOARD_ID.test(reference)) return { id: reference };
  if (LINK_QUERY.test(reference)) return readQuery(reference);
  const record = readJsonReference(reference);
  if (record) return record;
  return reference.endsWith(".dash") ? { sharedDashboardFile: reference } : undefined;
}

/** Returns the reference as a text for addresses. */
export function encodeReference(reference: DashboardReference): string {
  return encodeURIComponent(JSON.stringify(reference));
}

/** Returns the reference as a text for addresses, with this id in place of the dashboard's path or name. */
export function encodeReferenceWithId(reference: DashboardReference, id: string): string {
  const names = { path: undefined, dashboard: undefined, categoryId: undefined, type: undefined };
  return encodeReference({ ...reference, ...names, id });
}

/** Returns the fields of the request that opens the dashboard. */
export function referenceToRequestFields(reference: DashboardReference): RequestFields {
  const { showWidget, widgetMode: mode, isWidgetMaximized } = reference;
  if (typeof showWidget !== "number") return pickRequestFields(reference, REQUEST_FIELDS);
  const state = {
    id: Math.trunc(showWidget),
    isActive: true,
    mode,
    isMaximized: isWidgetMaximized === true,
  };
  return pickRequestFields({ ...reference, widgetStates: JSON.stringify([state]) }, REQUEST_FIELDS);
}

/**
 * Returns the fields that identify the dashboard in later requests: its id, or the path or name by which it
 * was opened.
 */
export function identifyingFieldsOf(reference: DashboardReference): RequestFields {
  return pickRequestFields(
    reference,
    REQUEST_FIELDS.filter((name) => !OPENING_REQUEST_FIELDS.includes(name)),
  );
}

/**
 * If the dashboard is opened as a preview of a layout, returns this layout, because the server's answer may
 * lack it.
 */
export function previewedLayoutOf(reference: DashboardReference): StoredLayout | undefined {
  const { layout, preview } = identifyingFieldsOf(reference);
  return preview === "true" ? readStoredLayout(parseJson(String(layout))) : undefined;
}

function pickRequestFields(reference: DashboardReference, names: readonly string[]): RequestFields {
  const fields = names.flatMap((name) => {
    const value = Object.hasOwn(reference, name) ? reference[name] : undefined;
    if (value === undefined || value === null) return [];
    return [[name, typeof value === "object" ? JSON.stringify(value) : String(value)]];
  });
  return Object.fromEntries(fields);
}

/**
 * Reads the query of a link. In `filters` and `filterSelections`, entries at the same position belong
 * together. Filters without a selection are left out.
 */
function readQuery(text: string): DashboardReference {
  const query = Object.fromEntries(new URLSearchParams(text));
  const { id, dashboard, categoryId, dbType, useEncodedHostCodes } = query;
  const selections = split(query.filterSelections, "|");
  const byFilter: { [filter: string]: string } = {};
  for (const [index, filter] of split(query.filters, ",").entries()) {
    const selection = split(selections[index], ",").sort().join(",");
    if (selection) byFilter[filter] = selection;
  }
  const filters = Object.keys(byFilter).join(",");
  return withoutUndefined({
    ...(dashboard === undefined ? { id } : { dashboard, categoryId, type: dbType }),
    ...(filters && { filters, filteredSelections: Object.values(byFilter).join("|") }),
    useEncodedHostCodes,
  });
}

function split(text: string | undefined, separator: string): string[] {
  return text ? text.split(separator) : [];
}

function withoutUndefined(record: JsonObject): DashboardReference {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined));
}

function readJsonReference(reference: string): DashboardReference | undefined {
  const record = parseUriEncodedJson(reference);
  return isObject(record) ? record : undefined;
}
