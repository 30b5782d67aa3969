import { yearOf } from "./calendar.ts";
import type { Company } from "./company.ts";

/** The factor by which prices rise each year. */
export const INFLATION = 1.025;

const MONEY_FIGURES = ["sales", "plan", "cost", "returns", "stock"] as const;

export function listYears({ days }: Company): number[] {
  const first = yearOf(days.first);
  return Array.from({ length: yearOf(days.last) - first + 1 }, (_, index) => first + index);
}

/** Returns the year whose prices the user has selected. Undefined if amounts must not be converted. */
export function readPriceYear(company: Company, selectedYear: unknown): number | undefined {
  return listYears(company).find((year) => String(year) === selectedYear);
}

/** Returns the company with all amounts converted to the prices of this year. */
export function convertToPricesOf(company: Company, year: number): Company {
  const { days, history } = company;
  const factors = Float64Array.from(
    { length: days.last - days.first + 1 },
    (_, day) => INFLATION ** (year - yearOf(days.first + day)),
  );
  const converted = MONEY_FIGURES.map((count) => {
    const amounts = history.baseFigures[count];
    return [count, amounts.map((amount, cell) => amount * (factors[cell % factors.length] ?? 1))];
  });
  const baseFigures = { ...history.baseFigures, ...Object.fromEntries(converted) };
  return { ...company, history: { ...history, baseFigures } };
}
