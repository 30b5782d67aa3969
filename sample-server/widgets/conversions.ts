import type { Measure } from "../company/measures.ts";

/** Other ways to count money, which the author of a widget can choose. */
const CONVERSIONS = {
  netOfTax: { name: "Without VAT (21%)", factor: 1 / 1.21 },
  plannedRate: { name: "At the planned rate (1.04)", factor: 1 / 1.04 },
} as const;

export type ConversionId = keyof typeof CONVERSIONS;

export function nameConversions(ids: readonly ConversionId[]): string[] {
  return ids.map((id) => CONVERSIONS[id].name);
}

export function convert(measure: Measure, ids: readonly ConversionId[]): Measure {
  if (measure.unit !== "money" && measure.unit !== "price") return measure;
  const factor = ids.reduce((product, id) => product * CONVERSIONS[id].factor, 1);
  return { ...measure, compute: (...sums) => measure.compute(...sums) * factor };
}
