import { countMonthsSinceYearZero, type DateRange, toIsoDate, weekdayOf } from "./calendar.ts";
import type { makeDimensions } from "./dimensions.ts";
import { type BaseFigure, makeBaseFigureArrays } from "./measures.ts";
import { INFLATION } from "./prices.ts";
import { makeCustomerWeights, makeProductWeights, type Weights } from "./weights.ts";

export interface SalesHistory {
  readonly days: DateRange;
  /** The index of a figure is `(store * departments + department) * days + day`. */
  readonly baseFigures: Readonly<Record<BaseFigure, Float32Array>>;
  readonly productWeights: Weights;
  /**
   * How much more or less of each product a store sells than others, at the index `store * products +
   * product`.
   */
  readonly localDemand: Float32Array;
  readonly customerWeights: Weights;
}

/** The sales of each department on an average day, and how they change with the seasons. */
const DEPARTMENTS = [
  { name: "Kitchen", sales: 1500, price: 38, margin: 0.41, christmas: 1.2, summer: -0.1 },
  { name: "Dining", sales: 1100, price: 19, margin: 0.47, christmas: 1.4, summer: 0 },
  { name: "Furniture", sales: 2600, price: 210, margin: 0.36, christmas: -0.2, summer: -0.1 },
  { name: "Lighting", sales: 800, price: 44, margin: 0.44, christmas: 0.7, summer: -0.3 },
  { name: "Textiles", sales: 1200, price: 42, margin: 0.48, christmas: 0.5, summer: -0.1 },
  { name: "Bath", sales: 650, price: 17, margin: 0.5, christmas: 0.9, summer: 0 },
  { name: "Garden", sales: 1700, price: 47, margin: 0.39, christmas: -0.6, summer: 1.5 },
  { name: "Outdoor", sales: 1000, price: 85, margin: 0.34, christmas: 0.3, summer: 0.8 },
  { name: "Children", sales: 900, price: 26, margin: 0.42, christmas: 2.1, summer: 0 },
  { name: "Food", sales: 700, price: 9, margin: 0.31, christmas: 1.6, summer: -0.1 },
];

const WEEKDAY_FACTORS = [0.8, 0.82, 0.88, 1, 1.2, 1.65, 0.65];

/** Sales campaigns, by the day of the year. Each increases the sales and reduces the margin. */
const PROMOTIONS = [
  { from: 2, to: 15, uplift: 0.3, discount: 0.07 },
  { from: 100, to: 109, uplift: 0.25, discount: 0.04 },
  { from: 324, to: 333, uplift: 0.65, discount: 0.08 },
];

/** The plan is slightly lower than the expected sales. */
const PLAN_FACTOR = 0.985;

const ANTWERP_DECLINE_DAYS = 430;
const PORTO_OPEN_DAYS = 610;
const COSTLY_FREIGHT_DAYS = 190;

/**
 * Creates four years of figures, which are the same for the same seed. Users can discover some events in
 * them:
 * - Antwerp has been losing customers for over a year, and its returns are growing.
 * - Porto opened twenty months ago and is still growing.
 * - Since the summer, expensive freight has reduced the margin on furniture.
 * - One kitchen product, the Air Fryer Duo, has been very successful this year.
 */
export function makeSalesHistory(
  days: DateRange,
  dimensions: ReturnType<typeof makeDimensions>,
  seed: number,
): SalesHistory {
  const random = makeRandom(seed);
  const length = days.last - days.first + 1;
  const calendar = describeDays(days);
  const stores = dimensions.store.members.map(({ name }) => makeStore(name, calendar, random));
  const departments = DEPARTMENTS.map((department) => makeDepartment(department, calendar));
  const baseFigures = makeBaseFigureArrays(stores.length * departments.length * length);

  let cell = 0;
  for (const store of stores) {
    for (const department of departments) {
      const affinity = 0.75 + random() / 2;
      const stock = department.stock * store.size * affinity;
      for (let day = 0; day < length; day++, cell++) {
        const storeDay = store.days[day];
        const departmentDay = department.days[day];
        if (!storeDay || !departmentDay) continue;
        const luck = 0.88 + random() * 0.24;
        const expected = storeDay.expected * departmentDay.expected * affinity;
        const sales = expected * storeDay.success * departmentDay.success * luck;
        const units = sales / departmentDay.price;
        baseFigures.sales[cell] = sales;
        baseFigures.plan[cell] = expected * PLAN_FACTOR;
        baseFigures.units[cell] = units;
        baseFigures.cost[cell] = sales * (1 - departmentDay.margin + store.extraCost);
        baseFigures.returns[cell] = sales * storeDay.returnRate * luck;
        baseFigures.visitors[cell] = units * 3.1 * (2 - luck) + expected / 120;
        baseFigures.stock[cell] = stock * (1.1 - luck / 10);
      }
    }
  }

  const months = countMonthsSinceYearZero(days.last) - countMonthsSinceYearZero(days.first) + 1;
  return {
    days,
    baseFigures,
    productWeights: makeProductWeights(
      dimensions.product.members.map(({ name }) => name),
      months,
      random,
    ),
    localDemand: Float32Array.from(
      { length: stores.length * dimensions.product.members.length },
      () => 0.6 + random(),
    ),
    customerWeights: makeCustomerWeights(dimensions.segment.memberOf, months, random),
  };
}

interface CalendarDay {
  readonly dayOfYear: number;
  readonly weekday: number;
  readonly isHoliday: boolean;
  readonly yearsSinceStart: number;
  readonly daysUntilEnd: number;
}

function describeDays({ first, last }: DateRange): CalendarDay[] {
  let dayOfYear = 0;
  return Array.from({ length: last - first + 1 }, (_, index) => {
    const monthAndDay = toIsoDate(first + index).slice(5);
    dayOfYear = monthAndDay === "01-01" ? 1 : dayOfYear + 1;
    return {
      dayOfYear,
      weekday: weekdayOf(first + index),
      isHoliday: monthAndDay === "01-01" || monthAndDay === "12-25",
      yearsSinceStart: index / 365.25,
      daysUntilEnd: last - first - index,
    };
  });
}

function makeStore(name: string, calendar: readonly CalendarDay[], random: () => number) {
  const size = 0.6 + random() * 1.1;
  const growth = 1.01 + random() * 0.05;
  const extraCost = random() * 0.05 - 0.02;
  const returnRate = 0.028 + random() * 0.014;
  const days = calendar.map(({ weekday, isHoliday, yearsSinceStart, daysUntilEnd }) => {
    const isOpen = !isHoliday && (name !== "Porto" || daysUntilEnd <= PORTO_OPEN_DAYS);
    const ramp =
      name === "Porto" ? 0.35 + (0.65 * (PORTO_OPEN_DAYS - daysUntilEnd)) / PORTO_OPEN_DAYS : 1;
    const decline = name === "Antwerp" ? Math.max(0, 1 - daysUntilEnd / ANTWERP_DECLINE_DAYS) : 0;
    return {
      expected: isOpen
        ? size * ramp * growth ** yearsSinceStart * (WEEKDAY_FACTORS[weekday] ?? 1)
        : 0,
      success: 0.99 - decline * 0.55 + 0.04 * Math.sin(yearsSinceStart * 5 + size * 20),
      returnRate: returnRate * (1 + decline * 1.6),
    };
  });
  return { size, extraCost, days };
}

function makeDepartment(
  { name, sales, price, margin, christmas, summer }: (typeof DEPARTMENTS)[number],
  calendar: readonly CalendarDay[],
) {
  const days = calendar.map(({ dayOfYear, yearsSinceStart, daysUntilEnd }) => {
    const promotion = PROMOTIONS.find(({ from, to }) => dayOfYear >= from && dayOfYear <= to);
    const season =
      1 + christmas * bellCurve(dayOfYear, 347, 17) + summer * bellCurve(dayOfYear, 150, 48);
    const inflation = INFLATION ** yearsSinceStart;
    const discount = promotion?.discount ?? 0;
    const freight = name === "Furniture" && daysUntilEnd < COSTLY_FREIGHT_DAYS ? 0.07 : 0;
    return {
      expected: sales * season * inflation * (1 + (promotion?.uplift ?? 0)),
      success: 1 + 0.05 * Math.sin(yearsSinceStart * 8 + price),
      price: price * inflation * (1 - discount),
      margin: margin - discount - freight,
    };
  });
  return { stock: sales * 38, days };
}

/** Returns 1 on the middle day, and nearly 0 at twice the width from it. */
function bellCurve(day: number, middle: number, width: number): number {
  return Math.exp(-(((day - middle) / width) ** 2));
}

/** Returns a generator of numbers from 0 to 1. The same seed gives the same numbers. */
function makeRandom(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 0x1_0000_0000;
  };
}
