const MAX_LENGTH = 50;
const EARLIEST_BREAK = 35;
const LATEST_BREAK = 48;

/** Cuts off the end of a long name, between two words if possible. */
export function shortenFolderName(name: string): string {
  if (name.length <= MAX_LENGTH) return name;
  const start = name.slice(0, LATEST_BREAK);
  const breaks = [" ", ".", "!", "?"].map((mark) => start.lastIndexOf(mark));
  const last = Math.max(...breaks);
  return `${start.slice(0, last >= EARLIEST_BREAK ? last : LATEST_BREAK - 1)}...`;
}
