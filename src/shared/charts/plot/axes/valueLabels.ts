import { fillTemplate } from "../../template.ts";
import { exact } from "../../ticks.ts";

/** From here on, numbers may be written short. */
const LONG_NUMBER = 10_000;
/** Beyond these, nobody could count the zeros: 2E-9. */
const TINY_NUMBER = 1e-6;
const HUGE_NUMBER = 1e18;
const MOST_DECIMALS = 10;

type Notation = "standard" | "compact" | "scientific";

const formats = new Map<string, Intl.NumberFormat>();

function formatOf(locale: string, notation: Notation, decimals: number): Intl.NumberFormat {
  const key = `${locale} ${notation} ${decimals}`;
  const known = formats.get(key);
  if (known) return known;
  const isStandard = notation === "standard";
  const format = new Intl.NumberFormat(locale, {
    notation,
    minimumFractionDigits: isStandard ? decimals : 0,
    maximumFractionDigits: isStandard ? decimals : MOST_DECIMALS,
  });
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
  return values.map(formatOf(locale, "standard", decimals).format);
}

/** Keeps so many digits below the first one of the distance between ticks, or of a tick alone. */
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

function longest(texts: readonly string[]): number {
  return Math.max(...texts.map((text) => text.length));
}

/** Thousands and millions are written short, unless neighbouring ticks need all their digits. */
function writeLong(values: readonly number[], locale: string): string[] {
  const rounded = withoutTrifles(values, 2);
  const short = rounded.map(formatOf(locale, "compact", 0).format);
  const full = writeInFull(rounded, locale);
  return longest(full) <= longest(short) ? full : short;
}

function write(values: readonly number[], locale: string): string[] {
  const largest = Math.max(...values.map(Math.abs));
  // Somebody may have worked out the ends of the axis: a third has no end of decimals.
  const rounded = withoutTrifles(values, 3);
  const isTiny = largest > 0 && largest < TINY_NUMBER;
  const isTooFine = rounded.some((value) => exact(value) !== Number(value.toFixed(MOST_DECIMALS)));
  if (largest >= HUGE_NUMBER || isTiny || isTooFine) {
    return rounded.map((value) =>
      formatOf(locale, value === 0 ? "standard" : "scientific", 0).format(value),
    );
  }
  return largest >= LONG_NUMBER ? writeLong(values, locale) : writeInFull(rounded, locale);
}

/** The tick values of one axis. */
export function formatValues(
  values: readonly number[],
  locale: string,
  template?: string,
): string[] {
  const texts = write(values, locale);
  if (!template) return texts;
  return texts.map((text, index) =>
    fillTemplate(template, { value: values[index] }, { locale, write: () => text }),
  );
}
