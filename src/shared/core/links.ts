import { withoutUnseen } from "./fold.ts";

const openable = new Set(["http:", "https:", "mailto:", "tel:"]);

/** A part of an address in plain letters. Undefined for a text that was not encoded soundly. */
export function decodeUri(encoded: string): string | undefined {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return undefined;
  }
}

/** An address alone, as mail programs and chats copy it with signs around it: "<https://…>". */
export function bareAddress(written: string): string {
  return withoutUnseen(written)
    .trim()
    .replace(/^<(.*)>$/, "$1");
}

/** Undefined for what is no address. Not every browser knows `URL.canParse`. */
export function toUrl(address: string, base?: string): URL | undefined {
  try {
    return new URL(address, base);
  } catch {
    return undefined;
  }
}

/** Whether an address from outside may be opened: it leads somewhere and runs nothing here. */
export function isSafeLink(address: string): boolean {
  return openable.has(toUrl(address)?.protocol ?? "");
}
