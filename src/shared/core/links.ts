import { removeInvisibleCharacters } from "./normalizeForSearch.ts";

const safeProtocols = new Set(["http:", "https:", "mailto:", "tel:"]);

/** Returns undefined if the encoding is invalid. */
export function decodeUri(encoded: string): string | undefined {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return undefined;
  }
}

/**
 * Removes spaces, invisible characters and the brackets that mail and chat programs put around a copied
 * address: "<https://…>".
 */
export function trimAddress(address: string): string {
  return removeInvisibleCharacters(address)
    .trim()
    .replace(/^<(.*)>$/, "$1");
}

/** Returns undefined for an invalid address. Older browsers lack `URL.canParse`. */
export function toUrl(address: string, base?: string): URL | undefined {
  try {
    return new URL(address, base);
  } catch {
    return undefined;
  }
}

/**
 * Whether the link can be opened without a risk. Other schemes, such as "javascript:", could run a script.
 */
export function isSafeLink(address: string): boolean {
  return safeProtocols.has(toUrl(address)?.protocol ?? "");
}
