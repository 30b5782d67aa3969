import { decodeUri, toUrl } from "../../../shared/core/links.ts";
import type { Scheme } from "../../connection/addresses.ts";
import type { StoredLocation } from "../../connection/User.ts";
import type { DashboardReference } from "../../dashboard/DashboardReference.ts";
import type { BrowserPage } from "../../device/Device.ts";

/**
 * Precedes a link in the client's own address, such as `#open/orvane%3A%2F%2F…`. This is how other web pages
 * can open links.
 */
export const LINK_PREFIX = "#open/";

/**
 * Matches a link that was encoded a second time with `encodeURI`. That leaves "?" as it is, but turns each
 * "%" into "%25".
 */
const DOUBLE_ENCODED = /^(?:[^%]|%25(?=[\da-f]{2}))*$/i;

/**
 * Returns the link in the address of the client's page, after `#open/` or `?open=`. Empty if the link can't
 * be decoded.
 */
export function findLinkInAddress({
  address,
  hash,
}: Pick<BrowserPage, "address" | "hash">): string | undefined {
  const [, inQuery] = /[?&]open=([^#]*)/.exec(decodeAmpersands(address)) ?? [];
  const encodedLink = hash.startsWith(LINK_PREFIX) ? hash.slice(LINK_PREFIX.length) : inQuery;
  if (encodedLink === undefined) return undefined;
  // Some pages don't encode the link. Everything after "&" then belongs to the link, too.
  const isUnencoded = /^[^&]*\?/.test(encodedLink);
  if (isUnencoded) return DOUBLE_ENCODED.test(encodedLink) ? decodeLink(encodedLink) : encodedLink;
  const link = decodeLink(encodedLink.replace(/&.*/, ""));
  // Programs that pass an address on may encode it again.
  return /^orvane%/i.test(link) ? decodeLink(link) : link;
}

function decodeLink(encoded: string): string {
  return decodeUri(encoded) ?? "";
}

/** An address that was copied from the source code of a page contains "&amp;". */
function decodeAmpersands(link: string): string {
  return link.replaceAll("&amp;", "&");
}

export interface ParsedLink {
  /** The server's address. Empty if the link doesn't name one. */
  readonly address: string;
  readonly dataSetName: string | undefined;
  /** Undefined if the link contains only a server. */
  readonly dashboard: DashboardReference | undefined;
  /** The location that the link selects for all dashboards. */
  readonly location: StoredLocation | undefined;
}

/** The names of fields in links, and the server's names for them. */
const SERVER_FIELD_NAMES = {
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

/** A link to a dashboard has at least one of these fields. */
const IDENTIFYING_FIELDS = ["dashboard", "id", "sharedDashboardFile"];

/**
 * Reads a link without its `orvane://`. Returns undefined if it isn't an address. `scheme` is used for
 * servers without `http:` or `https:`.
 */
export function parseLink(link: string, scheme: Scheme): ParsedLink | undefined {
  const written = decodeAmpersands(link).replace(/^(https?)\/\//i, "$1://");
  const isSecure = /[&?]secure/i.test(written);
  const hasScheme = /^https?:\/\//i.test(written);
  // Links without a server refer to the current one.
  const isServerless = /^\/*\?/.test(written);
  const full = hasScheme ? written : `${isSecure ? "https:" : scheme}//${written}`;
  const parsed = isServerless ? `http://none/${written.replace(/^\/*/, "")}` : full;
  const url = toUrl(parsed);
  if (!url) return undefined;
  return {
    address: isServerless ? "" : readServerAddress(url, written),
    dataSetName: readDataSetName(url.searchParams),
    dashboard: readDashboard(url.searchParams),
    location: readLocation(url.searchParams),
  };
}

/** Leaves out the name of the server's page, such as `viewer.aspx`. */
function readServerAddress({ origin, pathname }: URL, link: string): string {
  const segments = pathname.split("/").filter((segment) => segment !== "");
  const last = segments.at(-1);
  const isPage = last !== undefined && (last.includes(".") || link.includes(`/${last}?`));
  const path = isPage ? segments.slice(0, -1) : segments;
  return [origin, ...path].join("/").toLowerCase();
}

/** The name may have been encoded twice. Undefined if the field is missing or empty. */
function readDataSetName(query: URLSearchParams): string | undefined {
  const name = query.get("ds") || undefined;
  return name && (decodeUri(name) ?? name);
}

export function readLocation(query: URLSearchParams): StoredLocation | undefined {
  const hostCode = query.get("locationSelectionHostCode");
  const name = query.get("locationSelectionName") ?? `[${hostCode}]`;
  return hostCode ? { hostCode, name } : undefined;
}

function readDashboard(query: URLSearchParams): DashboardReference | undefined {
  const fields: { [name: string]: string } = {};
  for (const [linkField, name] of Object.entries(SERVER_FIELD_NAMES)) {
    const value = query.get(linkField);
    if (value !== null && !(linkField === "dashboardId" && fields.id)) fields[name] = value;
  }
  if (!IDENTIFYING_FIELDS.some((name) => fields[name])) return undefined;
  const showWidget = Number.parseInt(query.get("showWidget") ?? "", 10);
  return { ...fields, ...(!Number.isNaN(showWidget) && { showWidget }) };
}
