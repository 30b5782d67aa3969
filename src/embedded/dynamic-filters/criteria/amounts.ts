import {
  ARABIC_DECIMAL_SIGN,
  groupSignFor,
  groupThousands,
  narrow,
  readWritten,
} from "../../../shared/core/numbers.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";

/** Digits and what parts them, which may become a number while it is typed. */
const DIGITS = /^-?[\d,.]*$/;
/** Can't be part of a number. */
const FOREIGN = /\p{L}|\d\s*[-−–]/u;

/** A stored number, such as "1,234.5", with the signs of the page. */
export function showAmount(stored: string): string {
  return groupThousands(stored.replaceAll(",", ""), getDecimalSign());
}

/** The reverse. What is no number stays as it was typed. */
export function storeAmount(shown: string): string {
  const read = readWritten(shown, getDecimalSign());
  return read ? groupThousands(read.plain) : shown;
}

export function groupSign(): string {
  return groupSignFor(getDecimalSign());
}

/** With the thousands apart, whatever parted them before. */
function regroup(text: string): string {
  const decimalSign = getDecimalSign();
  const plain = text.replaceAll(groupSign(), "").replaceAll(decimalSign, ".");
  return groupThousands(plain, decimalSign);
}

/**
 * What was typed or pasted, as it is shown; undefined for what can't be part of a number. Our own signs
 * between thousands follow the digits. Those that came with the `added` text stay where they are.
 */
export function readTyped(text: string, before = "", added = text): string | undefined {
  const typed = text.trim().replace(/^[−–]/, "-").replace(ARABIC_DECIMAL_SIGN, getDecimalSign());
  // A key does nothing there. What was pasted, such as "1.2K", stays to be put right.
  if (FOREIGN.test(typed)) return added.length === 1 ? undefined : typed;
  const mistake = findMistake(typed);
  // The keyboard may still be at it, and would write it a second time.
  const isWide = typed !== narrow(typed);
  if (!DIGITS.test(typed)) return mistake || isWide ? typed : showAmount(storeAmount(typed));
  const hasOwnSigns = added.includes(groupSign()) || findMistake(before) !== undefined;
  return hasOwnSigns && mistake ? typed : regroup(typed);
}

/** Why a text is no number, as the key of its explanation. A sign or a point alone is none yet. */
export function findMistake(text: string): "NUMBER_MISSING" | "NUMBER_UNCLEAR" | undefined {
  if (!/\d/.test(narrow(text))) return "NUMBER_MISSING";
  // Somebody may have taken commas for points, or the reverse, which would make another number of it.
  return readWritten(text, getDecimalSign())?.unit === "" ? undefined : "NUMBER_UNCLEAR";
}
