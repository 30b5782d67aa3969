import {
  ARABIC_DECIMAL_SIGN,
  addThousandsSeparators,
  parseNumber,
  thousandsSeparatorFor,
  toHalfWidthCharacters,
} from "../../../shared/core/numbers.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";

/** Digits and separators, which may become a number while the user types. */
const DIGITS_AND_SEPARATORS = /^-?[\d,.]*$/;
/** Letters, and a minus after a digit, which can't be part of a number. */
const INVALID_CHARACTERS = /\p{L}|\d\s*[-−–]/u;

/** Converts a stored number, such as "1,234.5", to the page's format. */
export function formatStoredAmount(stored: string): string {
  return addThousandsSeparators(stored.replaceAll(",", ""), getDecimalSeparator());
}

/** Converts a number from the page's format to the stored one. Returns any other text unchanged. */
export function toStoredAmount(shown: string): string {
  const read = parseNumber(shown, getDecimalSeparator());
  return read ? addThousandsSeparators(read.plain) : shown;
}

export function getThousandsSeparator(): string {
  return thousandsSeparatorFor(getDecimalSeparator());
}

/** Separates the thousands again, after removing the previous separators. */
function regroupThousands(text: string): string {
  const decimalSign = getDecimalSeparator();
  const plain = text.replaceAll(getThousandsSeparator(), "").replaceAll(decimalSign, ".");
  return addThousandsSeparators(plain, decimalSign);
}

/**
 * Returns typed or pasted text with separated thousands, or undefined to reject the input. If the user has
 * `added` a separator in an unusual place, the text stays as it is.
 */
export function formatTypedAmount(
  text: string,
  previousText = "",
  added = text,
): string | undefined {
  const typed = text
    .trim()
    .replace(/^[−–]/, "-")
    .replace(ARABIC_DECIMAL_SIGN, getDecimalSeparator());
  // Reject a typed letter, but keep pasted text such as "1.2K", so that the user can correct it.
  if (INVALID_CHARACTERS.test(typed)) return added.length === 1 ? undefined : typed;
  const error = findNumberError(typed);
  // Don't change full-width digits. A Japanese keyboard may still be composing them, and would insert them
  // twice.
  const isWide = typed !== toHalfWidthCharacters(typed);
  if (!DIGITS_AND_SEPARATORS.test(typed))
    return error || isWide ? typed : formatStoredAmount(toStoredAmount(typed));
  const hasTypedSeparators =
    added.includes(getThousandsSeparator()) || findNumberError(previousText) !== undefined;
  return hasTypedSeparators && error ? typed : regroupThousands(typed);
}

/**
 * Returns the text key of the error message if the text is not a number. A minus or a decimal point alone
 * counts as missing.
 */
export function findNumberError(text: string): "NUMBER_MISSING" | "NUMBER_UNCLEAR" | undefined {
  if (!/\d/.test(toHalfWidthCharacters(text))) return "NUMBER_MISSING";
  // If a separator is in an unusual place, the user may have confused commas and points. The number could
  // then be read wrongly.
  return parseNumber(text, getDecimalSeparator())?.unit === "" ? undefined : "NUMBER_UNCLEAR";
}
