import {
  ARABIC_DECIMAL_SIGN,
  groupSignFor,
  groupThousands,
  narrow,
  readWritten,
} from "../../../shared/core/numbers.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";

/** Digits and separators, which may become a number while the user types. */
const DIGITS = /^-?[\d,.]*$/;
/** Letters and signs that can't be part of a number. */
const FOREIGN = /\p{L}|\d\s*[-−–]/u;

/** Converts a stored number, such as "1,234.5", to the page's format. */
export function showAmount(stored: string): string {
  return groupThousands(stored.replaceAll(",", ""), getDecimalSign());
}

/** Converts a number from the page's format to the stored one. Returns any other text unchanged. */
export function storeAmount(shown: string): string {
  const read = readWritten(shown, getDecimalSign());
  return read ? groupThousands(read.plain) : shown;
}

export function groupSign(): string {
  return groupSignFor(getDecimalSign());
}

/** Separates the thousands again, after removing the previous separators. */
function regroup(text: string): string {
  const decimalSign = getDecimalSign();
  const plain = text.replaceAll(groupSign(), "").replaceAll(decimalSign, ".");
  return groupThousands(plain, decimalSign);
}

/**
 * Returns typed or pasted text as the field must show it, or undefined to reject the input. The separators
 * between thousands are moved when digits change. Only those that the user has `added` stay where they are.
 */
export function readTyped(text: string, before = "", added = text): string | undefined {
  const typed = text.trim().replace(/^[−–]/, "-").replace(ARABIC_DECIMAL_SIGN, getDecimalSign());
  // Reject a single key. Keep pasted text such as "1.2K", so that the user can correct it.
  if (FOREIGN.test(typed)) return added.length === 1 ? undefined : typed;
  const mistake = findMistake(typed);
  // Don't change wide digits. A Japanese keyboard may still be composing them, and would insert them twice.
  const isWide = typed !== narrow(typed);
  if (!DIGITS.test(typed)) return mistake || isWide ? typed : showAmount(storeAmount(typed));
  const hasOwnSigns = added.includes(groupSign()) || findMistake(before) !== undefined;
  return hasOwnSigns && mistake ? typed : regroup(typed);
}

/**
 * Returns the text key of the error message if the text is not a number. A minus or a decimal point alone
 * counts as missing.
 */
export function findMistake(text: string): "NUMBER_MISSING" | "NUMBER_UNCLEAR" | undefined {
  if (!/\d/.test(narrow(text))) return "NUMBER_MISSING";
  // If a separator is in an unusual place, the user may have confused commas and points. The number could
  // then be read wrongly.
  return readWritten(text, getDecimalSign())?.unit === "" ? undefined : "NUMBER_UNCLEAR";
}
