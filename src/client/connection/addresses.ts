import { toUrl } from "../../shared/core/links.ts";
import { removeInvisibleCharacters } from "../../shared/core/normalizeForSearch.ts";
import type { Features } from "./Features.ts";

export type Scheme = "http:" | "https:";

/**
 * Adds the scheme if it is missing, and removes spaces and the slash at the end. `scheme` is that of the
 * client's own page, because https pages can't load anything by http.
 */
export function normalizeBaseUrl(address: unknown, scheme: Scheme): string {
  if (typeof address !== "string") return "";
  const trimmed = removeInvisibleCharacters(address).trim().replace(/\/$/, "");
  if (trimmed === "" || /^https?:\/\//i.test(trimmed)) return trimmed;
  return `${scheme}//${trimmed}`;
}

/**
 * Corrects a server address that the user has typed, or copied from a browser with the server's web viewer.
 */
export function cleanServerAddress(typed: string): string {
  return (
    removeInvisibleCharacters(typed)
      .replace(/\s/g, "")
      // Mail programs put these characters around an address.
      .replace(/^<|[>.]+$/g, "")
      .replaceAll("\\", "/")
      .replace(/^(https?)(?::\/*|\/{2,})/i, "$1://")
      .replace(/^\/+/, "")
      .replace(/\/viewer(?:\/*[?#].*|\.aspx\/*(?:[?#].*)?)$/i, "")
      // Remove "/viewer" only below another folder, because the server itself may be in a folder with this
      // name.
      .replace(/(?<=[^/]\/[^/]+)\/viewer\/+$/i, "")
      .replace(/[?#].*/, "")
      .replace(/(?<!:)\/{2,}/g, "/")
  );
}

export function resolveAddress(baseUrl: string, address: string): string {
  return /^https?:\/\//i.test(address) ? address : `${baseUrl}/${address}`;
}

/** Returns the address of the server's web viewer, with this query. */
export function buildViewerAddress(baseUrl: string, query: string, features: Features): string {
  const page = features.hasFeature("supports-non-aspx-extension") ? "viewer" : "viewer.aspx";
  return `${baseUrl}/${page}?${query}`;
}

export function schemeOf(address: string): Scheme {
  return address.toLowerCase().startsWith("https:") ? "https:" : "http:";
}

/** Returns undefined for addresses without a host. Browsers give all of these the same origin, "null". */
export function originOf(address: string): string | undefined {
  const origin = toUrl(address)?.origin;
  return origin === "null" ? undefined : origin;
}
