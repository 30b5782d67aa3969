import { toUrl } from "../../shared/core/links.ts";
import { removeInvisibleCharacters } from "../../shared/core/normalizeForSearch.ts";
import type { Features } from "./Features.ts";

export type Scheme = "http:" | "https:";

/**
 * Normalises a server address: no spaces, no slash at the end, and a scheme. By default, that is the scheme
 * of the client's own page, because https pages can't load anything by http.
 */
export function normalizeBaseUrl(address: unknown, scheme: Scheme): string {
  if (typeof address !== "string") return "";
  const trimmed = removeInvisibleCharacters(address).trim().replace(/\/$/, "");
  if (trimmed === "" || /^https?:\/\//i.test(trimmed)) return trimmed;
  return `${scheme}//${trimmed}`;
}

/** Cleans up a server address that was typed, or copied from a browser that shows the server's own page. */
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
      // Only below another folder, because the server itself may lie in a folder of this name.
      .replace(/(?<=[^/]\/[^/]+)\/viewer\/+$/i, "")
      .replace(/[?#].*/, "")
      .replace(/(?<!:)\/{2,}/g, "/")
  );
}

/** Relative addresses start at the server's own. */
export function resolveAddress(baseUrl: string, address: string): string {
  return /^https?:\/\//i.test(address) ? address : `${baseUrl}/${address}`;
}

/** The address of the server's own web page for this query. */
export function viewerAddress(baseUrl: string, query: string, features: Features): string {
  const page = features.hasFeature("supports-non-aspx-extension") ? "viewer" : "viewer.aspx";
  return `${baseUrl}/${page}?${query}`;
}

export function schemeOf(address: string): Scheme {
  return address.toLowerCase().startsWith("https:") ? "https:" : "http:";
}

/**
 * Returns undefined for anything but a server's address. Otherwise, all of these would have the same origin,
 * "null".
 */
export function originOf(address: string): string | undefined {
  const origin = toUrl(address)?.origin;
  return origin === "null" ? undefined : origin;
}
