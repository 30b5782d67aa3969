const openable = new Set(["http:", "https:", "mailto:", "tel:"]);

/** Whether an address from outside may be opened: it leads somewhere and runs nothing here. */
export function isSafeLink(address: string): boolean {
  return URL.canParse(address) && openable.has(new URL(address).protocol);
}
