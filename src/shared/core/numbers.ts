import { removeInvisibleCharacters, toAsciiDigits } from "./normalizeForSearch.ts";

/** Results of calculations with fractions are exact up to this number of digits. */
const SAFE_DIGITS = 14;
/** From this value on, numbers may be abbreviated, as in "12K". */
const MIN_ABBREVIATED_NUMBER = 10_000;
/** Smaller or larger numbers than these are written like "2E-9". */
const TINY_NUMBER = 1e-6;
const HUGE_NUMBER = 1e18;
const MAX_DECIMALS = 10;

/** Removes floating-point errors: 0.30000000000000004 becomes 0.3. */
export function removeRoundingError(value: number): number {
  // Charts call this thousands of times, mostly with integers. Adding 0 turns -0 into 0.
  return (Number.isSafeInteger(value) ? value : Number(value.toPrecision(SAFE_DIGITS))) + 0;
}

const formats = new Map<string, Intl.NumberFormat>();

/**
 * Returns a cached format, because creating one is far slower than using it. Values that round to zero are
 * written as "0", not "-0".
 */
export function getNumberFormat(
  locale: string | undefined,
  options: Intl.NumberFormatOptions,
): Intl.NumberFormat {
  const key = `${locale} ${JSON.stringify(options)}`;
  const format =
    formats.get(key) ?? new Intl.NumberFormat(locale, { signDisplay: "negative", ...options });
  formats.set(key, format);
  return format;
}

function countDecimals(value: number): number {
  let decimals = 0;
  while (decimals < MAX_DECIMALS && removeRoundingError(value) !== Number(value.toFixed(decimals)))
    decimals++;
  return decimals;
}

/** Writes all numbers with as many decimals as the most precise one needs. */
function formatUnabbreviated(values: readonly number[], locale: string): string[] {
  const decimals = Math.max(...values.map(countDecimals), 0);
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return values.map(getNumberFormat(locale, digits).format);
}

/**
 * Rounds the values, but not so far that they become equal. With one digit, 1234.567 and 1234.789 become
 * 1234.57 and 1234.79. A single value is compared with 0.
 */
function roundToDifferences(values: readonly number[], digits: number): readonly number[] {
  const compared = values.length === 1 ? [0, ...values] : values;
  const differences = compared
    .slice(1)
    .map((value, index) => Math.abs(value - (compared[index] ?? 0)));
  const smallestDifference = Math.min(...differences.filter((gap) => gap > 0));
  if (!Number.isFinite(smallestDifference)) return values;
  const power = Math.floor(Math.log10(smallestDifference)) - digits;
  // Dividing by a power of ten is exact. Multiplying by a fraction is not.
  const round = (value: number) =>
    power < 0
      ? Math.round(value * 10 ** -power) / 10 ** -power
      : Math.round(value / 10 ** power) * 10 ** power;
  return values.map(round);
}

/** Returns how many decimals are necessary so that these numbers look different. */
export function countNeededDecimals(values: readonly number[]): number {
  return Math.max(...roundToDifferences(values, 1).map(countDecimals), 0);
}

function maxLength(texts: readonly string[]): number {
  return Math.max(...texts.map((text) => text.length));
}

/** Abbreviates thousands and millions if that makes the texts shorter. */
function formatAbbreviated(values: readonly number[], locale: string): string[] {
  const rounded = roundToDifferences(values, 2);
  const compact = { notation: "compact", maximumFractionDigits: MAX_DECIMALS } as const;
  const abbreviated = rounded.map(getNumberFormat(locale, compact).format);
  // Round a single number only to an integer. German doesn't abbreviate thousands, and 12,345 written as
  // "12.300" would look exact.
  const unabbreviated = formatUnabbreviated(
    values.length > 1 ? rounded : values.map(Math.round),
    locale,
  );
  return maxLength(unabbreviated) <= maxLength(abbreviated) ? unabbreviated : abbreviated;
}

/**
 * Writes numbers that are shown side by side, such as those along an axis. They are as short as possible, but
 * still different.
 */
export function formatNumbers(values: readonly number[], locale: string): string[] {
  const largest = Math.max(...values.map(Math.abs));
  // Calculated values may have endless decimals, such as 1/3.
  const rounded = roundToDifferences(values, 3);
  const isTiny = largest > 0 && largest < TINY_NUMBER;
  const hasTooManyDecimals = rounded.some(
    (value) => removeRoundingError(value) !== Number(value.toFixed(MAX_DECIMALS)),
  );
  if (largest >= HUGE_NUMBER || isTiny || hasTooManyDecimals) {
    const scientific = { notation: "scientific", maximumFractionDigits: MAX_DECIMALS } as const;
    return rounded.map((value) =>
      getNumberFormat(locale, value === 0 ? {} : scientific).format(value),
    );
  }
  return largest >= MIN_ABBREVIATED_NUMBER
    ? formatAbbreviated(values, locale)
    : formatUnabbreviated(rounded, locale);
}

/** Converts the full-width digits and signs of Japanese and Chinese keyboards: "１２．５％". */
export function toHalfWidthCharacters(text: string): string {
  return toAsciiDigits(removeInvisibleCharacters(text)).replace(/[！-～]/g, (character) =>
    String.fromCharCode(character.charCodeAt(0) - 0xfee0),
  );
}

export interface ParsedNumber {
  /** Without separators between thousands, such as "-1234.50". */
  readonly plain: string;
  /** The text beside the digits, such as "€" or "%". */
  readonly unit: string;
}

/** A point after letters belongs to the unit, as in "Rs.500". */
const NUMBER_WITH_UNIT = /^((?:\p{L}[.,]|[^\d.,])*)([.,]?\d(?:.*\d)?[.,]?)(\D*)$/u;
/**
 * Groups of three digits, always with the same separator, as in "1 234 567". A tab doesn't count, because it
 * separates the cells of a spreadsheet.
 */
const GROUPED_DIGITS = /^[1-9]\d{0,2}([.,'’٬\p{Zs}])\d{3}(?:\1\d{3})*$/u;
/**
 * The decimal sign of Arabic and Persian keyboards. Users may type it whatever the language of the page is.
 */
export const ARABIC_DECIMAL_SIGN = "٫";
/** The signs around a number, where "_" stands for its digits: "+5", "-5" or "(5)". */
const POSITIVE_SIGN = /^\+?_$/;
const NEGATIVE_SIGN = /^(?:[-−–]_|\(_\))$/;

/**
 * Returns undefined if the text contains no number, or an ambiguous one, such as "0,500" where the decimal
 * sign is a point.
 */
export function parseNumber(text: string, decimalSign: string): ParsedNumber | undefined {
  const halfWidth = toHalfWidthCharacters(text).trim().replace(ARABIC_DECIMAL_SIGN, decimalSign);
  const [, before = "", digits = "", after = ""] = NUMBER_WITH_UNIT.exec(halfWidth) ?? [];
  const signs = `${before}_${after}`.replace(/[^-−–+()_]/g, "");
  const isBelowZero = NEGATIVE_SIGN.test(signs);
  const [integerPart = "", decimals = "", ...extraParts] = digits.split(decimalSign);
  const isUnambiguous =
    digits !== "" &&
    (isBelowZero || POSITIVE_SIGN.test(signs)) &&
    (/^\d*$/.test(integerPart) || GROUPED_DIGITS.test(integerPart)) &&
    /^\d*$/.test(decimals) &&
    extraParts.length === 0;
  if (!isUnambiguous) return undefined;
  const integerDigits = integerPart.replace(/\D/g, "").replace(/^0+(?=\d)/, "");
  const plain = `${isBelowZero ? "-" : ""}${integerDigits || "0"}`;
  return {
    plain: decimals ? `${plain}.${decimals}` : plain,
    unit: (before + after).replace(/[-−–+()\s]/g, ""),
  };
}

/** Writes a number so that programs can read it: without thousands separators or an exponent. */
export function toDecimalString(value: number): string {
  return getNumberFormat("en-US", { maximumFractionDigits: 20, useGrouping: false }).format(value);
}

export function thousandsSeparatorFor(decimalSign: string): string {
  return decimalSign === "," ? "." : ",";
}

/**
 * Adds thousands separators: "-1234.5" becomes "-1,234.5" or, with a comma as the decimal sign, "-1.234,5".
 */
export function addThousandsSeparators(plain: string, decimalSign = "."): string {
  const [integerPart = "", ...decimals] = plain.split(".");
  // A leading zero means that the user has deleted the first digit and is about to type another. Until then,
  // the number is not grouped.
  const isIncomplete = /^-?0\d/.test(integerPart);
  const grouped = isIncomplete
    ? integerPart
    : integerPart.replace(/\B(?=(\d{3})+$)/g, thousandsSeparatorFor(decimalSign));
  return [grouped, ...decimals].join(decimalSign);
}
