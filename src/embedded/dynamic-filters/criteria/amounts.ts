/** What can become a number while it is typed. */
const TYPED = /^-?[\d,.]*$/;

/** With commas between the thousands of its whole part. */
export function groupThousands(text: string): string {
  const [whole = "", ...decimals] = text.replaceAll(",", "").split(".");
  return [whole.replace(/\B(?=(\d{3})+$)/g, ","), ...decimals].join(".");
}

/** Somebody may have taken commas for points, or the reverse, which would make another number of it. */
function hasOddSeparator(text: string): boolean {
  const isMisplaced = text !== groupThousands(text) || /^-?0/.test(text);
  return (text.includes(",") && isMisplaced) || text.split(".").length > 2;
}

/**
 * What was typed or pasted, as it is shown; undefined for what can't be part of a number. Our own
 * commas follow the digits. Those that came with the `added` text stay where they are.
 */
export function readTyped(text: string, before = "", added = text): string | undefined {
  const trimmed = text.trim();
  if (!TYPED.test(trimmed)) return undefined;
  const hasOwnCommas = added.includes(",") || hasOddSeparator(before);
  return hasOwnCommas && hasOddSeparator(trimmed) ? trimmed : groupThousands(trimmed);
}

/** Why a text is no number, as the key of its explanation. A sign or a point alone is none yet. */
export function findMistake(text: string): "NUMBER_MISSING" | "SEPARATOR_MISPLACED" | undefined {
  if (!/\d/.test(text)) return "NUMBER_MISSING";
  return hasOddSeparator(text) ? "SEPARATOR_MISPLACED" : undefined;
}
