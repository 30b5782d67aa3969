import { withoutUnseen, withPlainDigits } from "./fold.ts";

/** As many digits as a number keeps whatever was calculated with fractions. */
const SAFE_DIGITS = 14;
/** From here on, numbers may be written short. */
const LONG_NUMBER = 10_000;
/** Beyond these, nobody could count the zeros: 2E-9. */
const TINY_NUMBER = 1e-6;
const HUGE_NUMBER = 1e18;
const MOST_DECIMALS = 10;

/** The value without the noise that calculating with fractions leaves: 0.30000000000000004. */
export function exact(value: number): number {
  // Charts ask for thousands, most of them whole. Adding zero turns -0 into 0.
  return (Number.isSafeInteger(value) ? value : Number(value.toPrecision(SAFE_DIGITS))) + 0;
}

const formats = new Map<string, Intl.NumberFormat>();

/**
 * Made once: browsers take far longer to make one than to use it. What is rounded to nothing is not below
 * it, whether here or by the server: "-0".
 */
export function numberFormat(
  locale: string | undefined,
  options: Intl.NumberFormatOptions,
): Intl.NumberFormat {
  const key = `${locale} ${JSON.stringify(options)}`;
  const format =
    formats.get(key) ?? new Intl.NumberFormat(locale, { signDisplay: "negative", ...options });
  formats.set(key, format);
  return format;
}

function decimalsOf(value: number): number {
  let decimals = 0;
  while (decimals < MOST_DECIMALS && exact(value) !== Number(value.toFixed(decimals))) decimals++;
  return decimals;
}

/** All with as many decimals as the finest needs. */
function writeInFull(values: readonly number[], locale: string): string[] {
  const decimals = Math.max(...values.map(decimalsOf), 0);
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return values.map(numberFormat(locale, digits).format);
}

/** Keeps so many digits below the first one of the distance between numbers, or of one alone. */
function withoutTrifles(values: readonly number[], digits: number): readonly number[] {
  const from = values.length === 1 ? [0, ...values] : values;
  const gaps = from.slice(1).map((value, index) => Math.abs(value - (from[index] ?? 0)));
  const least = Math.min(...gaps.filter((gap) => gap > 0));
  if (!Number.isFinite(least)) return values;
  const power = Math.floor(Math.log10(least)) - digits;
  // To divide by a whole power is exact where to multiply by a fraction is not.
  const round = (value: number) =>
    power < 0
      ? Math.round(value * 10 ** -power) / 10 ** -power
      : Math.round(value / 10 ** power) * 10 ** power;
  return values.map(round);
}

/** The decimals without which numbers that stand beside each other would seem to be others. */
export function neededDecimals(values: readonly number[]): number {
  return Math.max(...withoutTrifles(values, 1).map(decimalsOf), 0);
}

function longest(texts: readonly string[]): number {
  return Math.max(...texts.map((text) => text.length));
}

/** Thousands and millions are written short, unless neighbours need all their digits. */
function writeLong(values: readonly number[], locale: string): string[] {
  const rounded = withoutTrifles(values, 2);
  const compact = { notation: "compact", maximumFractionDigits: MOST_DECIMALS } as const;
  const short = rounded.map(numberFormat(locale, compact).format);
  // Where thousands have no short form, as in German, what was rounded would look exact.
  const full = writeInFull(values.length > 1 ? rounded : values.map(Math.round), locale);
  return longest(full) <= longest(short) ? full : short;
}

/** Numbers that stand beside each other, such as those along an axis: as short as they can be told apart. */
export function writeNumbers(values: readonly number[], locale: string): string[] {
  const largest = Math.max(...values.map(Math.abs));
  // Somebody may have worked them out: a third has no end of decimals.
  const rounded = withoutTrifles(values, 3);
  const isTiny = largest > 0 && largest < TINY_NUMBER;
  const isTooFine = rounded.some((value) => exact(value) !== Number(value.toFixed(MOST_DECIMALS)));
  if (largest >= HUGE_NUMBER || isTiny || isTooFine) {
    const scientific = { notation: "scientific", maximumFractionDigits: MOST_DECIMALS } as const;
    return rounded.map((value) =>
      numberFormat(locale, value === 0 ? {} : scientific).format(value),
    );
  }
  return largest >= LONG_NUMBER ? writeLong(values, locale) : writeInFull(rounded, locale);
}

/** Japanese and Chinese keyboards write digits and signs as wide as letters: "１２．５％". */
export function narrow(text: string): string {
  return withPlainDigits(withoutUnseen(text)).replace(/[！-～]/g, (sign) =>
    String.fromCharCode(sign.charCodeAt(0) - 0xfee0),
  );
}

/** A number in a text that people wrote, or read. */
export interface WrittenNumber {
  /** As programs write it: "-1234.50". */
  readonly plain: string;
  /** What stands beside its digits, such as "€" or "%". */
  readonly unit: string;
}

/** A point after letters belongs to them: "Rs.500". */
const WRITTEN = /^((?:\p{L}[.,]|[^\d.,])*)([.,]?\d(?:.*\d)?[.,]?)(\D*)$/u;
/**
 * No group of thousands begins with a zero, and all are parted by the same sign. Tabs part the cells of a
 * spreadsheet, and so other figures.
 */
const GROUPED = /^[1-9]\d{0,2}([.,'’٬\p{Zs}])\d{3}(?:\1\d{3})*$/u;
/** Arabic and Persian keyboards write it before decimals, whatever the page has there. */
export const ARABIC_DECIMAL_SIGN = "٫";
/** A sign before the number, or brackets around it. */
const ABOVE_ZERO = /^\+?_$/;
const BELOW_ZERO = /^(?:[-−–]_|\(_\))$/;

/** Undefined where it can't be told what is meant, as with "0,500" where a point parts the decimals. */
export function readWritten(text: string, decimalSign: string): WrittenNumber | undefined {
  const narrowed = narrow(text).trim().replace(ARABIC_DECIMAL_SIGN, decimalSign);
  const [, before = "", digits = "", after = ""] = WRITTEN.exec(narrowed) ?? [];
  const signs = `${before}_${after}`.replace(/[^-−–+()_]/g, "");
  const isBelowZero = BELOW_ZERO.test(signs);
  const [whole = "", decimals = "", ...more] = digits.split(decimalSign);
  const isClear =
    digits !== "" &&
    (isBelowZero || ABOVE_ZERO.test(signs)) &&
    (/^\d*$/.test(whole) || GROUPED.test(whole)) &&
    /^\d*$/.test(decimals) &&
    more.length === 0;
  if (!isClear) return undefined;
  const ones = whole.replace(/\D/g, "").replace(/^0+(?=\d)/, "");
  const plain = `${isBelowZero ? "-" : ""}${ones || "0"}`;
  return {
    plain: decimals ? `${plain}.${decimals}` : plain,
    unit: (before + after).replace(/[-−–+()\s]/g, ""),
  };
}

/** As programs write it, without an exponent. */
export function writePlain(value: number): string {
  return numberFormat("en-US", { maximumFractionDigits: 20, useGrouping: false }).format(value);
}

/** What parts thousands where this sign parts the decimals. */
export function groupSignFor(decimalSign: string): string {
  return decimalSign === "," ? "." : ",";
}

/** A plain number with its thousands apart, for people who part decimals with this sign. */
export function groupThousands(plain: string, decimalSign = "."): string {
  const [whole = "", ...decimals] = plain.split(".");
  // No group begins with a zero. The first digit was taken away, and another one is about to come.
  const isPart = /^-?0\d/.test(whole);
  const grouped = isPart ? whole : whole.replace(/\B(?=(\d{3})+$)/g, groupSignFor(decimalSign));
  return [grouped, ...decimals].join(decimalSign);
}
