/** The daily figures of each department in each store. All measures are calculated from them. */
export const BASE_FIGURES = [
  "sales",
  "plan",
  "units",
  "cost",
  "returns",
  "visitors",
  "stock",
] as const;

export type BaseFigure = (typeof BASE_FIGURES)[number];

export function makeBaseFigureArrays(length: number): Record<BaseFigure, Float32Array> {
  const make = () => new Float32Array(length);
  return {
    sales: make(),
    plan: make(),
    units: make(),
    cost: make(),
    returns: make(),
    visitors: make(),
    stock: make(),
  };
}

export interface Measure {
  readonly id: number;
  readonly name: string;
  readonly unit: "money" | "percent" | "number" | "price";
  /** By default, the euro. */
  readonly currencySymbol?: string;
  readonly baseFigures: readonly BaseFigure[];
  readonly isLowerBetter?: boolean;
  /**
   * Gets the sums of the `baseFigures`, in their order. The result isn't finite if a ratio has the base 0.
   */
  readonly compute: (...sums: number[]) => number;
}

const first = (sum = 0) => sum;
const ratio = (sum = 0, base = 0) => (100 * sum) / base;

export const MEASURES = {
  sales: { id: 1, name: "Sales", unit: "money", baseFigures: ["sales"], compute: first },
  plan: { id: 2, name: "Plan", unit: "money", baseFigures: ["plan"], compute: first },
  planGap: {
    id: 3,
    name: "Above plan",
    unit: "money",
    baseFigures: ["sales", "plan"],
    compute: (sales = 0, plan = 0) => sales - plan,
  },
  planRate: {
    id: 4,
    name: "Plan reached",
    unit: "percent",
    baseFigures: ["sales", "plan"],
    compute: ratio,
  },
  units: { id: 5, name: "Units", unit: "number", baseFigures: ["units"], compute: first },
  cost: {
    id: 6,
    name: "Cost",
    unit: "money",
    isLowerBetter: true,
    baseFigures: ["cost"],
    compute: first,
  },
  margin: {
    id: 7,
    name: "Margin",
    unit: "money",
    baseFigures: ["sales", "cost"],
    compute: (sales = 0, cost = 0) => sales - cost,
  },
  marginRate: {
    id: 8,
    name: "Margin %",
    unit: "percent",
    baseFigures: ["sales", "cost"],
    compute: (sales = 0, cost = 0) => (100 * (sales - cost)) / sales,
  },
  returns: {
    id: 9,
    name: "Returns",
    unit: "money",
    isLowerBetter: true,
    baseFigures: ["returns"],
    compute: first,
  },
  returnRate: {
    id: 10,
    name: "Returns %",
    unit: "percent",
    isLowerBetter: true,
    baseFigures: ["returns", "sales"],
    compute: ratio,
  },
  visitors: { id: 11, name: "Visitors", unit: "number", baseFigures: ["visitors"], compute: first },
  price: {
    id: 12,
    name: "Average price",
    unit: "price",
    baseFigures: ["sales", "units"],
    compute: (sales = 0, units = 0) => sales / units,
  },
  stock: { id: 13, name: "Stock", unit: "money", baseFigures: ["stock"], compute: first },
} as const satisfies Record<string, Measure>;

export type MeasureId = keyof typeof MEASURES;

export const EURO = "€";

/** The default number of decimal places. */
export const DECIMALS = { money: 0, percent: 1, number: 0, price: 2 } as const;

/** Returns the full number for grids, such as "12,345". */
export function formatValue(
  value: number,
  unit: Measure["unit"],
  decimals: number = DECIMALS[unit],
): string {
  if (!Number.isFinite(value)) return "";
  if (unit === "percent") return `${value.toFixed(decimals)}%`;
  if (unit === "price") return value.toFixed(decimals);
  if (decimals === 0) return groupDigits(Math.round(value));
  const text = value.toFixed(decimals);
  const [whole, fraction] = text.split(".");
  const sign = Number(text) < 0 && Number(whole) === 0 ? "-" : "";
  return `${sign}${groupDigits(Number(whole))}.${fraction}`;
}

/** Returns a short text for charts, such as "€12.3K". */
export function formatBriefly(
  value: number,
  { unit, currencySymbol: currency = EURO }: Pick<Measure, "unit" | "currencySymbol">,
): string {
  if (!Number.isFinite(value) || unit === "percent" || unit === "price") {
    return formatValue(value, unit);
  }
  const prefix = `${value < 0 ? "-" : ""}${unit === "money" ? currency : ""}`;
  const size = Math.abs(value);
  if (size < 999.5) return `${prefix}${Math.round(size)}`;
  if (size < 999_500) return `${prefix}${(size / 1000).toFixed(size < 99_950 ? 1 : 0)}K`;
  return `${prefix}${(size / 1_000_000).toFixed(size < 99_950_000 ? 2 : 1)}M`;
}

/** Much faster than `Intl.NumberFormat`, which matters in a grid of 300,000 cells. */
function groupDigits(value: number): string {
  let digits = String(Math.abs(value));
  let text = "";
  while (digits.length > 3) {
    text = `,${digits.slice(-3)}${text}`;
    digits = digits.slice(0, -3);
  }
  return `${value < 0 ? "-" : ""}${digits}${text}`;
}
