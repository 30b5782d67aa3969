import { fillTemplate } from "../../template.ts";
import { numberofDecimals, toSignificantDigits } from "../numbers.ts";

/** From here on, numbers may be written short. */
const LONG_NUMBER = 10_000;
const MOST_DECIMALS = 10;
/** More are noise that calculating with fractions leaves. */
const DIGITS = 12;

const formats = new Map<string, Intl.NumberFormat>();

function formatOf(locale: string, isCompact: boolean, decimals: number): Intl.NumberFormat {
  const key = `${locale} ${isCompact} ${decimals}`;
  const known = formats.get(key);
  if (known) return known;
  const format = new Intl.NumberFormat(locale, {
    notation: isCompact ? "compact" : "standard",
    minimumFractionDigits: isCompact ? 0 : decimals,
    maximumFractionDigits: isCompact ? MOST_DECIMALS : decimals,
  });
  formats.set(key, format);
  return format;
}

/** All with as many decimals as the finest needs. */
function writeInFull(values: readonly number[], locale: string): string[] {
  const decimals = Math.max(
    ...values.map((value) => numberofDecimals(toSignificantDigits(value, DIGITS))),
    0,
  );
  return values.map(formatOf(locale, false, Math.min(decimals, MOST_DECIMALS)).format);
}

/** Keeps so many digits below the first one of the distance between ticks. */
function withoutTrifles(values: readonly number[], digits: number): readonly number[] {
  const gaps = values.slice(1).map((value, index) => Math.abs(value - (values[index] ?? 0)));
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

function longest(texts: readonly string[]): number {
  return Math.max(...texts.map((text) => text.length));
}

/** Thousands and millions are written short, unless neighbouring ticks need all their digits. */
function writeLong(values: readonly number[], locale: string): string[] {
  const rounded = withoutTrifles(values, 2);
  const short = rounded.map(formatOf(locale, true, 0).format);
  const full = writeInFull(rounded, locale);
  return longest(full) <= longest(short) ? full : short;
}

/** The tick values of one axis. */
export function formatValues(
  values: readonly number[],
  locale: string,
  template?: string,
): string[] {
  const isLong = values.some((value) => Math.abs(value) >= LONG_NUMBER);
  // Somebody may have worked out the ends of the axis: a third has no end of decimals.
  const texts = isLong ? writeLong(values, locale) : writeInFull(withoutTrifles(values, 3), locale);
  return template ? texts.map((value) => fillTemplate(template, { value })) : texts;
}
