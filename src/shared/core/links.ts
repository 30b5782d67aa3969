const openable = new Set(["http:", "https:", "mailto:", "tel:"]);

/** A part of an address in plain letters. Undefined for a text that was not encoded soundly. */
export function decodeUri(encoded: string): string | undefined {
  try {
    return decodeURIComponent(encoded);
  } catch {
    return undefined;
  }
}

/** Whether an address from outside may be opened: it leads somewhere and runs nothing here. */
export function isSafeLink(address: string): boolean {
  return URL.canParse(address) && openable.has(new URL(address).protocol);
}
