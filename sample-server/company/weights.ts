import { CUSTOMERS_PER_STORE } from "./dimensions.ts";
import { BASE_FIGURES, type BaseFigure, makeBaseFigureArrays } from "./measures.ts";

/**
 * How the figures of a department are divided among its products, or those of a store among its customers.
 * The weight of a member in a month is at the index `month * members + member`. Only the ratio of the weights
 * matters.
 */
export type Weights = Readonly<Record<BaseFigure, Float32Array> & { members: number }>;

/** In the plan, the weights are constant, because it doesn't foresee which products will be successful. */
export function makeProductWeights(
  names: readonly string[],
  months: number,
  random: () => number,
): Weights {
  const weights = { members: names.length, ...makeBaseFigureArrays(months * names.length) };
  names.forEach((name, product) => {
    const size = 0.25 + random() ** 2 * 2;
    const trend = random() * 0.02 - 0.01;
    const price = 0.5 + random();
    const cost = 0.86 + random() * 0.24;
    const returns = 0.4 + random() * 1.4;
    for (let month = 0; month < months; month++) {
      const takeOff = name === "Air Fryer Duo" ? 9 / (1 + Math.exp(months - 8 - month)) : 0;
      const weight = size * Math.exp(trend * month) * (1 + takeOff);
      const cell = month * names.length + product;
      for (const count of BASE_FIGURES) weights[count][cell] = weight;
      weights.plan[cell] = size;
      weights.units[cell] = weight / price;
      weights.cost[cell] = weight * cost;
      weights.returns[cell] = weight * returns;
    }
  });
  return weights;
}

/** How much the customers of each segment buy, compared to others, and how that changes each month. */
const SEGMENTS = [
  { size: 1, growth: 0 },
  { size: 1.1, growth: 0 },
  { size: 0.6, growth: 0.005 },
  { size: 0.9, growth: -0.005 },
  { size: 1.8, growth: 0.008 },
];

export function makeCustomerWeights(
  segmentOf: Uint16Array,
  months: number,
  random: () => number,
): Weights {
  const customers = segmentOf.length;
  const weights = new Float32Array(months * customers);
  const returns = new Float32Array(months * customers);
  const cost = new Float32Array(months * customers);
  for (let customer = 0; customer < customers; customer++) {
    const isCounterSale = customer % CUSTOMERS_PER_STORE === 0;
    const { size: averageSize, growth } = SEGMENTS[segmentOf[customer] ?? 0] ?? {
      size: 1,
      growth: 0,
    };
    const size = isCounterSale ? CUSTOMERS_PER_STORE * 3 : averageSize * (0.2 + random() ** 3 * 4);
    const habit = isCounterSale ? 0 : random();
    const returned = 0.3 + random() * 1.5;
    const discount = 0.96 + random() * 0.1;
    for (let month = 0; month < months; month++) {
      const mood = 1 + habit * Math.sin(month * habit + customer);
      const weight = size * mood * Math.exp(growth * month);
      const cell = month * customers + customer;
      weights[cell] = weight;
      returns[cell] = weight * returned;
      cost[cell] = weight * discount;
    }
  }
  return {
    members: customers,
    sales: weights,
    plan: weights,
    units: weights,
    visitors: weights,
    stock: weights,
    cost,
    returns,
  };
}
