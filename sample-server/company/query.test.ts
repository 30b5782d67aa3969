import { describe, expect, it } from "vitest";
import { type DateRange, resolveDateChoice, splitRange } from "./calendar.ts";
import { makeCompany } from "./company.ts";
import type { Dimension } from "./dimensions.ts";
import { MEASURES, type Measure } from "./measures.ts";
import { calculateMeasure, type FigureRow, type Filter, queryFigures, sumRows } from "./query.ts";

const company = makeCompany();
const { dimensions } = company;
const year = resolveDateChoice("yearToDate", company.days);
const measures: Measure[] = Object.values(MEASURES);

function askFor(
  by: Dimension[],
  filters: Filter[] = [],
  periods: DateRange[] = [year],
): FigureRow[] {
  return queryFigures(company, { measures, by, periods, filters });
}

function expectSame(row: FigureRow | undefined, other: FigureRow | undefined): void {
  const values = measures.map((measure) => calculateMeasure(row ?? new Float64Array(), measure));
  const others = measures.map((measure) => calculateMeasure(other ?? new Float64Array(), measure));
  expect(values[0]).toBeGreaterThan(1000);
  for (const [index, value] of values.entries()) {
    expect(value / (others[index] ?? 0)).toBeCloseTo(1, 6);
  }
}

describe.each(Object.entries<Dimension>(dimensions))("figures grouped by %s", (_, dimension) => {
  const [total] = askFor([]);

  it("returns figures that add up to the total", () => {
    expectSame(sumRows(askFor([dimension])), total);
  });

  it("divides the total between selected and excluded members", () => {
    const hostCodes = dimension.members.slice(0, 3).map(({ hostCode }) => hostCode);
    const [chosen = new Float64Array()] = askFor([], [{ dimension, hostCodes }]);
    const [rest = new Float64Array()] = askFor([], [{ dimension, hostCodes, isExcluded: true }]);
    expectSame(chosen, sumRows(askFor([dimension]).slice(0, 3)));
    expectSame(sumRows([chosen, rest]), total);
  });
});

it.each([
  ["region", "store"],
  ["region", "department"],
  ["product", "region"],
  ["segment", "category"],
] as const)("divides the figures of each %s by %s", (outer, inner) => {
  const size = dimensions[inner].members.length;
  const rows = askFor([dimensions[outer], dimensions[inner]]);
  askFor([dimensions[outer]]).forEach((row, position) => {
    expectSame(sumRows(rows.slice(position * size, (position + 1) * size)), row);
  });
});

it("adds up days to months and years, but uses the last day's stock", () => {
  const sum = (unit: "day" | "month" | "year", filters: Filter[]) => {
    const periods = splitRange(company.days, unit);
    const few = [MEASURES.sales, MEASURES.stock];
    const [row = new Float64Array()] = queryFigures(company, { measures: few, periods, filters });
    const values = periods.map((_, period) => calculateMeasure(row, MEASURES.sales, period));
    return {
      sales: values.reduce((one, other) => one + other, 0),
      stock: calculateMeasure(row, MEASURES.stock, periods.length - 1),
    };
  };
  const gardeners = { dimension: dimensions.segment, hostCodes: ["M-4"] };
  for (const filters of [[], [gardeners]]) {
    const years = sum("year", filters);
    for (const parts of [sum("month", filters), sum("day", filters)]) {
      expect(parts.sales / years.sales).toBeCloseTo(1, 6);
      expect(parts.stock / years.stock).toBeCloseTo(1, 6);
    }
  }
});

it("creates the same figures each time, and shows Antwerp's decline whatever the last day is", () => {
  const read = (other: typeof company) =>
    queryFigures(other, { measures, by: [other.dimensions.store], periods: [other.days] });
  expect(read(makeCompany())).toEqual(read(company));
  const leapDay = makeCompany({ today: "2028-02-29" });
  const { store } = leapDay.dimensions;
  const antwerp = store.members.findIndex(({ name }) => name === "Antwerp");
  const periods = splitRange(leapDay.days, "month").slice(-13);
  const row =
    queryFigures(leapDay, { measures, by: [store], periods })[antwerp] ?? new Float64Array();
  const reached = (period: number) => calculateMeasure(row, MEASURES.planRate, period);
  expect(reached(12)).toBeLessThan(reached(0) - 25);
});
