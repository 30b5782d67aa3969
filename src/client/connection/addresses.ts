import { withoutUnseen } from "../../shared/core/fold.ts";
import { toUrl } from "../../shared/core/links.ts";
import type { Features } from "./Features.ts";

export type Scheme = "http:" | "https:";

/**
 * The address of a server as requests use it: without blanks and end slash, with a scheme. One that
 * was given without has that of the client's own page, as https pages reach nothing by http.
 */
export function applyBaseUrl(address: unknown, scheme: Scheme): string {
  if (typeof address !== "string") return "";
  const trimmed = withoutUnseen(address).trim().replace(/\/$/, "");
  if (trimmed === "" || /^https?:\/\//i.test(trimmed)) return trimmed;
  return `${scheme}//${trimmed}`;
}

/**
 * The address of a server as people mean it who type it, or copy it from a browser that shows the
 * server's own page.
 */
export function readAddress(typed: string): string {
  return (
    withoutUnseen(typed)
      .replace(/\s/g, "")
      // Of a mail, the signs around it may come along.
      .replace(/^<|[>.]+$/g, "")
      .replaceAll("\\", "/")
      .replace(/^(https?)(?::\/*|\/{2,})/i, "$1://")
      .replace(/^\/+/, "")
      .replace(/\/viewer(?:\/*[?#].*|\.aspx\/*(?:[?#].*)?)$/i, "")
      // The server itself may stand in a folder of that name.
      .replace(/(?<=[^/]\/[^/]+)\/viewer\/+$/i, "")
      .replace(/[?#].*/, "")
      .replace(/(?<!:)\/{2,}/g, "/")
  );
}

/** An address that the server names: absolute as it is, else below the server's own. */
export function addressBelow(baseUrl: string, address: string): string {
  return /^https?:\/\//i.test(address) ? address : `${baseUrl}/${address}`;
}

/** The server's own page for browsers, about what the query names. */
export function viewerAddress(baseUrl: string, query: string, features: Features): string {
  const page = features.hasFeature("supports-non-aspx-extension") ? "viewer" : "viewer.aspx";
  return `${baseUrl}/${page}?${query}`;
}

export function schemeOf(address: string): Scheme {
  return address.toLowerCase().startsWith("https:") ? "https:" : "http:";
}

/** Undefined for what is no address of a server: all others would have the same origin, "null". */
export function originOf(address: string): string | undefined {
  const origin = toUrl(address)?.origin;
  return origin === "null" ? undefined : origin;
}
