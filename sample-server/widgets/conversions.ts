import type { Measure } from "../company/measures.ts";

/** Conversions of amounts that the designer of a widget can choose. */
const CONVERSIONS = {
  netOfTax: { name: "Without VAT (21%)", factor: 1 / 1.21 },
  plannedRate: { name: "At the planned rate (1.04)", factor: 1 / 1.04 },
} as const;

/** Currencies that users can choose instead of the euro. */
const CURRENCIES: Readonly<
  Record<string, { readonly currencySymbol: string; readonly factor: number }>
> = {
  gbp: { currencySymbol: "£", factor: 0.85 },
  usd: { currencySymbol: "$", factor: 1.1 },
};

export type ConversionId = keyof typeof CONVERSIONS;

export function listConversionNames(ids: readonly ConversionId[]): string[] {
  return ids.map((id) => CONVERSIONS[id].name);
}

export function convertMeasure(
  measure: Measure,
  ids: readonly ConversionId[] = [],
  currencyId = "",
): Measure {
  if (measure.unit !== "money" && measure.unit !== "price") return measure;
  const { factor: rate = 1, ...currency } = CURRENCIES[currencyId] ?? {};
  const factor = ids.reduce((product, id) => product * CONVERSIONS[id].factor, rate);
  return { ...measure, ...currency, compute: (...sums) => measure.compute(...sums) * factor };
}
