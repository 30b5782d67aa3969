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

/** Removes what mail and chat programs put around a copied address: "<https://…>". */
export function cleanAddress(written: string): string {
  return removeInvisibleCharacters(written)
    .trim()
    .replace(/^<(.*)>$/, "$1");
}

/** Returns undefined for an invalid address. Some browsers lack `URL.canParse`. */
export function toUrl(address: string, base?: string): URL | undefined {
  try {
    return new URL(address, base);
  } catch {
    return undefined;
  }
}

/** Accepts only schemes that can't run a script. */
export function isSafeLink(address: string): boolean {
  return safeProtocols.has(toUrl(address)?.protocol ?? "");
}
