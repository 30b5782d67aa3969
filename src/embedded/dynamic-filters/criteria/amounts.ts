/** What can become a number while it is typed. */
const TYPED = /^-?[\d,]*(\.[\d,]*)?$/;

/** With commas between the thousands of its whole part. */
export function groupThousands(text: string): string {
  const [whole = "", ...decimals] = text.replaceAll(",", "").split(".");
  return [whole.replace(/\B(?=(\d{3})+$)/g, ","), ...decimals].join(".");
}

/** Somebody may have meant a comma as the point, which would make another number of it. */
function hasOddComma(text: string): boolean {
  return text.includes(",") && text !== groupThousands(text);
}

/**
 * What was typed or pasted, as it is shown; undefined for what can't be part of a number. Our own
 * commas follow the digits. Those that came with the `added` text stay where they are.
 */
export function readTyped(text: string, before = "", added = text): string | undefined {
  const trimmed = text.trim();
  if (!TYPED.test(trimmed)) return undefined;
  const hasOwnCommas = added.includes(",") || hasOddComma(before);
  return hasOwnCommas && hasOddComma(trimmed) ? trimmed : groupThousands(trimmed);
}

/** Why a text is no number, as the key of its explanation. A sign or a point alone is none yet. */
export function findMistake(text: string): "NUMBER_MISSING" | "COMMA_MISPLACED" | undefined {
  if (!/\d/.test(text)) return "NUMBER_MISSING";
  return hasOddComma(text) ? "COMMA_MISPLACED" : undefined;
}
