import { numberofDecimals, toSignificantDigits } from "../numbers.ts";
import { fillTemplate } from "../template.ts";

/** From here on, thousands and millions are written short. */
const LONG_NUMBER = 10_000;

const formats = new Map<string, Intl.NumberFormat>();

function formatOf(locale: string, isCompact: boolean, decimals: number): Intl.NumberFormat {
  const key = `${locale} ${isCompact} ${decimals}`;
  const known = formats.get(key);
  if (known) return known;
  const format = new Intl.NumberFormat(locale, {
    notation: isCompact ? "compact" : "standard",
    minimumFractionDigits: isCompact ? 0 : decimals,
    maximumFractionDigits: isCompact ? 2 : decimals,
  });
  formats.set(key, format);
  return format;
}

/** The tick values of one axis, all with as many decimals as the finest needs. */
export function formatValues(
  values: readonly number[],
  locale: string,
  template?: string,
): string[] {
  const isCompact = values.some((value) => Math.abs(value) >= LONG_NUMBER);
  const decimals = Math.max(
    ...values.map((value) => numberofDecimals(toSignificantDigits(value, 12))),
    0,
  );
  const format = formatOf(locale, isCompact, Math.min(decimals, 10));
  return values.map((value) => {
    const text = format.format(value);
    return template ? fillTemplate(template, { value: text }) : text;
  });
}
