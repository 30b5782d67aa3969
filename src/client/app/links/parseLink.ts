import { decodeUri, toUrl } from "../../../shared/core/links.ts";
import type { Scheme } from "../../connection/addresses.ts";
import type { StoredLocation } from "../../connection/User.ts";
import type { DashboardToOpen } from "../../dashboard/references.ts";
import type { Page } from "../../device/Device.ts";

/** Stands in the client's address before a link that another page wants opened here. */
export const LINK = "#open/";

/** What was encoded with the signs in it left plain, such as "?", has no percent sign but encoded ones. */
const ENCODED_ONCE_MORE = /^(?:[^%]|%25(?=[\da-f]{2}))*$/i;

/** The one that the page was opened with, there or as `?open=`. Empty if it can't be read. */
export function findLink({ address, hash }: Pick<Page, "address" | "hash">): string | undefined {
  const [, inQuery] = /[?&]open=([^#]*)/.exec(withPlainSigns(address)) ?? [];
  const written = hash.startsWith(LINK) ? hash.slice(LINK.length) : inQuery;
  if (written === undefined) return undefined;
  // Some write its signs in plain letters. Then what follows is a part of it, too.
  const isPlain = /^[^&]*\?/.test(written);
  if (isPlain) return ENCODED_ONCE_MORE.test(written) ? decodeLink(written) : written;
  const link = decodeLink(written.replace(/&.*/, ""));
  // Programs that pass an address on may encode it once more.
  return /^orvane%/i.test(link) ? decodeLink(link) : link;
}

function decodeLink(encoded: string): string {
  return decodeUri(encoded) ?? "";
}

/** Whoever takes an address out of a page's source may leave its signs as markup writes them. */
function withPlainSigns(link: string): string {
  return link.replaceAll("&amp;", "&");
}

/** What a link to a dashboard says. */
export interface ParsedLink {
  /** The server's address; empty when the link names none. */
  readonly address: string;
  readonly dataSetName: string | undefined;
  /** Undefined for a link that leads to the server alone. */
  readonly dashboard: DashboardToOpen | undefined;
  /** The place that dashboards are to be about from then on. */
  readonly location: StoredLocation | undefined;
}

/** The names that links have for what the server knows under another. */
const FIELDS = {
  dashboard: "dashboard",
  id: "id",
  dashboardId: "id",
  shareddashboard: "sharedDashboardFile",
  sharedurlid: "sharedDashboardFile",
  dashboardFile: "dashboardFile",
  categoryId: "categoryId",
  dbType: "type",
  filters: "filters",
  filterSelections: "filteredSelections",
  filterValues: "filterValues",
  useEncodedHostCodes: "useEncodedHostCodes",
  widgetMode: "widgetMode",
};

/** One of these names the dashboard itself. */
const NAMES = ["dashboard", "id", "sharedDashboardFile"];

/**
 * Reads a link without its `orvane://`; undefined for what can't be an address. The scheme is for a
 * server that the link names without one.
 */
export function parseLink(link: string, scheme: Scheme): ParsedLink | undefined {
  const written = withPlainSigns(link).replace(/^(https?)\/\//i, "$1://");
  const isSecure = /[&?]secure/i.test(written);
  const hasScheme = /^https?:\/\//i.test(written);
  // Some links name no server: they are about the one that the user is at.
  const isServerless = /^\/*\?/.test(written);
  const full = hasScheme ? written : `${isSecure ? "https:" : scheme}//${written}`;
  const parsed = isServerless ? `http://none/${written.replace(/^\/*/, "")}` : full;
  const url = toUrl(parsed);
  if (!url) return undefined;
  return {
    address: isServerless ? "" : serverAddress(url, written),
    dataSetName: readDataSetName(url.searchParams),
    dashboard: readDashboard(url.searchParams),
    location: readLocation(url.searchParams),
  };
}

/** Without the name of the server's page, which is no part of the address. */
function serverAddress({ origin, pathname }: URL, link: string): string {
  const segments = pathname.split("/").filter((segment) => segment !== "");
  const last = segments.at(-1);
  const isPage = last !== undefined && (last.includes(".") || link.includes(`/${last}?`));
  const path = isPage ? segments.slice(0, -1) : segments;
  return [origin, ...path].join("/").toLowerCase();
}

/** The name may have been encoded before the link was. Some links have the key and no name. */
function readDataSetName(query: URLSearchParams): string | undefined {
  const name = query.get("ds") || undefined;
  return name && (decodeUri(name) ?? name);
}

export function readLocation(query: URLSearchParams): StoredLocation | undefined {
  const hostCode = query.get("locationSelectionHostCode");
  const name = query.get("locationSelectionName") ?? `[${hostCode}]`;
  return hostCode ? { hostCode, name } : undefined;
}

function readDashboard(query: URLSearchParams): DashboardToOpen | undefined {
  const fields: { [name: string]: string } = {};
  for (const [given, name] of Object.entries(FIELDS)) {
    const value = query.get(given);
    if (value !== null && !(given === "dashboardId" && fields.id)) fields[name] = value;
  }
  if (!NAMES.some((name) => fields[name])) return undefined;
  const showWidget = Number.parseInt(query.get("showWidget") ?? "", 10);
  return { ...fields, ...(!Number.isNaN(showWidget) && { showWidget }) };
}
