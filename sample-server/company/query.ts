import { type DateRange, monthOf, splitRange } from "./calendar.ts";
import type { Company } from "./company.ts";
import { CUSTOMERS_PER_STORE, type Dimension } from "./dimensions.ts";
import type { History } from "./history.ts";
import { COUNTS, type Count, type Measure } from "./measures.ts";
import { findPassing, makePassTest, splitRows, toPortions } from "./parts.ts";
import type { Weights } from "./weights.ts";

export interface Filter {
  readonly dimension: Dimension;
  readonly hostCodes: readonly string[];
  readonly isExcluded?: boolean;
}

/** A date range for which figures are calculated. Its filters apply to this range only. */
export interface Period extends DateRange {
  readonly filters?: readonly Filter[];
}

export interface Question {
  readonly measures: readonly Measure[];
  readonly by?: readonly Dimension[];
  readonly periods: readonly Period[];
  readonly filters?: readonly Filter[];
}

/**
 * The sums of all base figures in each period, for one member or one combination of members. For a total, add
 * the rows before you calculate a measure: the margin rate of two stores is not the mean of their rates.
 */
export type Row = Float64Array;

const POSITION = Object.fromEntries(COUNTS.map((count, position) => [count, position]));

export function valueIn(row: Row, measure: Measure, period = 0): number {
  const start = period * COUNTS.length;
  const [one = "", other = ""] = measure.counts;
  return measure.compute(
    row[start + (POSITION[one] ?? 0)] ?? 0,
    row[start + (POSITION[other] ?? 0)] ?? 0,
  );
}

export function addRows(rows: readonly Row[]): Row {
  const sum = new Float64Array(rows[0]?.length ?? 0);
  for (const row of rows)
    for (let cell = 0; cell < sum.length; cell++) sum[cell] = (sum[cell] ?? 0) + (row[cell] ?? 0);
  return sum;
}

export function isEmpty(row: Row): boolean {
  return row.every((count) => count === 0);
}

/**
 * Returns a row for each member, in the order of the dimension. With several dimensions, there is a row for
 * each combination, and the last dimension changes fastest. Without a dimension, there is a single row.
 */
export function ask(company: Company, asked: Question): Row[] {
  const { by = [], periods } = asked;
  const filters = [...(asked.filters ?? []), ...by.flatMap(keepToCollection)];
  const question = { ...asked, filters };
  const kinds = [...new Set(periods.map((period) => period.filters))];
  if (kinds.every((own) => own === undefined)) return askAlike(company, question);
  const length = (question.by ?? []).reduce((size, { members }) => size * members.length, 1);
  const rows = Array.from({ length }, () => new Float64Array(periods.length * COUNTS.length));
  for (const own of kinds) {
    const places = periods.flatMap((period, place) => (period.filters === own ? place : []));
    const alike = {
      ...question,
      periods: places.map((place) => periods[place] as Period),
      filters: [...filters, ...(own ?? [])],
    };
    askAlike(company, alike).forEach((row, index) => {
      addSlices(row, rows[index], places);
    });
  }
  return rows;
}

/** Empty unless the dimension was made of a collection. */
export function keepToCollection(dimension: Dimension): Filter[] {
  const { collection } = dimension;
  if (!collection) return [];
  const { hostCodes, isExcluded } = collection;
  return [{ dimension, hostCodes, isExcluded }];
}

/** Like `queryFigures`, but all periods have the same filters. */
function askAlike(company: Company, question: Question): Row[] {
  const { by = [], filters = [] } = question;
  const passing = findPassing(filters);
  const whole = by.map((dimension) =>
    dimension.parts ? company.dimensions[dimension.key] : dimension,
  );
  const rows = addUp(company, { ...question, by: whole }, passing);
  const position = by.findIndex(({ parts }) => parts);
  const split = by[position];
  const inner = by.slice(position + 1).reduce((size, { members }) => size * members.length, 1);
  return split ? splitRows(rows, split, passing, inner) : rows;
}

function addUp(
  company: Company,
  { measures, by = [], periods, filters = [] }: Question,
  passing: readonly boolean[] | undefined,
): Row[] {
  const { history, dimensions } = company;
  const counts = COUNTS.flatMap((count, position) =>
    measures.some((measure) => measure.counts.includes(count)) ? [{ count, position }] : [],
  );
  const length = by.reduce((product, { members }) => product * members.length, 1);
  const rows = Array.from({ length }, () => new Float64Array(periods.length * COUNTS.length));
  const stores = placeMembers(dimensions.store, by, filters);
  const products = placeMembers(dimensions.product, by, filters);
  const customers = placeMembers(dimensions.customer, by, filters);
  const portions = passing && toPortions(passing, dimensions.card.parts);
  const concerned = [...by, ...filters.map(({ dimension }) => dimension)];
  const splitsCustomers = concerned.some(({ key }) => key === "customer");
  const splitsProducts = concerned.some(
    (dimension) => dimension.key === "product" && dimension !== dimensions.department,
  );
  const span = makeSpan(company.days, periods, counts, splitsCustomers || splitsProducts);

  const toPeriods = span.slices.map(({ period }) => period);
  stores.forEach((storePlace, store) => {
    const from = store * CUSTOMERS_PER_STORE;
    const own = Array.from(customers.subarray(from, from + CUSTOMERS_PER_STORE));
    if (storePlace < 0 || own.every((place) => place < 0)) return;
    const shares = {
      weights: history.customers,
      from,
      ...(portions && { portions: portions.subarray(from) }),
    };
    const parts = sumProducts(history, dimensions, store, products, span, splitsProducts);
    for (const [productPlace, part] of parts) {
      const place = storePlace + productPlace;
      if (splitsCustomers) {
        const targets = own.map((customer) => (customer < 0 ? undefined : rows[place + customer]));
        spread(part, targets, shares, span, toPeriods);
      } else addSlices(part, rows[place], toPeriods);
    }
  });
  return rows;
}

/**
 * The index of a row in the result is the sum of three offsets: those of its store, product and customer.
 * Returns the offsets for one of these keys. They are negative for excluded members.
 */
function placeMembers(
  key: Dimension,
  by: readonly Dimension[],
  filters: readonly Filter[],
): Int32Array {
  const places = new Int32Array(key.members.length);
  let stride = 1;
  for (const dimension of by.toReversed()) {
    if (dimension.key === key.key) {
      dimension.memberOf.forEach((member, position) => {
        places[position] = (places[position] ?? 0) + member * stride;
      });
    }
    stride *= dimension.members.length;
  }
  for (const filter of filters) {
    const { dimension } = filter;
    if (dimension.key !== key.key || dimension.parts) continue;
    const passes = makePassTest(filter);
    const isLeftOut = dimension.members.map(({ hostCode }) => !passes(hostCode));
    dimension.memberOf.forEach((member, position) => {
      if (isLeftOut[member]) places[position] = -1;
    });
  }
  return places;
}

/**
 * Which sums to calculate. The days are cut into slices in which the weights of products and customers don't
 * change.
 */
interface Span {
  readonly counts: readonly { readonly count: Count; readonly position: number }[];
  readonly slices: readonly Slice[];
}

interface Slice {
  /** Indexes of days in the history. */
  readonly first: number;
  readonly last: number;
  readonly month: number;
  readonly period: number;
  readonly endsPeriod: boolean;
}

function makeSpan(
  days: DateRange,
  periods: readonly DateRange[],
  counts: Span["counts"],
  isCutMonthly: boolean,
): Span {
  const slices = periods.flatMap((period, position) => {
    const known = {
      first: Math.max(period.first, days.first),
      last: Math.min(period.last, days.last),
    };
    if (known.first > known.last) return [];
    return (isCutMonthly ? splitRange(known, "month") : [known]).map(({ first, last }) => ({
      first: first - days.first,
      last: last - days.first,
      month: monthOf(first) - monthOf(days.first),
      period: position,
      endsPeriod: last === known.last,
    }));
  });
  return { counts, slices };
}

/** Returns the sums of one store, by the offsets of its products (see `findRowOffsets`). */
function sumProducts(
  history: History,
  dimensions: Company["dimensions"],
  store: number,
  places: Int32Array,
  span: Span,
  splitsProducts: boolean,
): Map<number, Row> {
  const parts = new Map<number, Row>();
  const partAt = (place = -1) => {
    if (place < 0) return undefined;
    const part = parts.get(place) ?? new Float64Array(span.slices.length * COUNTS.length);
    parts.set(place, part);
    return part;
  };
  const { department, product } = dimensions;
  const sameSlices = span.slices.map((_, slice) => slice);
  let from = 0;
  department.members.forEach((_, position) => {
    const to = department.memberOf.lastIndexOf(position) + 1;
    const targets = Array.from(places.subarray(from, to), partAt);
    if (targets.some((target) => target)) {
      const cell = store * department.members.length + position;
      const sums = sumDays(history, cell, span);
      if (splitsProducts) {
        const taste = history.taste.subarray(store * product.members.length);
        spread(sums, targets, { weights: history.products, from, taste }, span, sameSlices);
      } else addSlices(sums, targets[0], sameSlices);
    }
    from = to;
  });
  return parts;
}

function sumDays(history: History, cell: number, { counts, slices }: Span): Row {
  const days = history.days.last - history.days.first + 1;
  const sums = new Float64Array(slices.length * COUNTS.length);
  for (const { count, position } of counts) {
    const daily = history.counts[count];
    slices.forEach(({ first, last, endsPeriod }, slice) => {
      // Stock must not be added up over days, so use only the last day of a period.
      const start = count === "stock" ? last : first;
      if (count === "stock" && !endsPeriod) return;
      let sum = 0;
      for (let day = cell * days + start; day <= cell * days + last; day++) sum += daily[day] ?? 0;
      sums[slice * COUNTS.length + position] = sum;
    });
  }
  return sums;
}

function addSlices(sums: Row, target: Row | undefined, columns: readonly number[]): void {
  if (!target) return;
  columns.forEach((column, slice) => {
    for (let position = 0; position < COUNTS.length; position++) {
      const cell = column * COUNTS.length + position;
      target[cell] = (target[cell] ?? 0) + (sums[slice * COUNTS.length + position] ?? 0);
    }
  });
}

interface Shares {
  readonly weights: Weights;
  /** The index of the first member among which the sums are divided. */
  readonly from: number;
  /** For each product, how much more or less of it this store sells than others. */
  readonly taste?: Float32Array;
  /** For each member after `from`, the part of its share that passes the filters, from 0 to 1. */
  readonly portions?: Float64Array;
}

/** Divides the sums among all members. The shares of members without a target are dropped. */
function spread(
  sums: Row,
  targets: readonly (Row | undefined)[],
  { weights, from, taste, portions }: Shares,
  { counts, slices }: Span,
  columns: readonly number[],
): void {
  // Reuse one array, because most of the time of a request is spent here.
  const shares = new Float64Array(targets.length);
  const preferences = taste?.subarray(from);
  for (const { count, position } of counts) {
    const all = weights[count];
    slices.forEach(({ month }, slice) => {
      const total = weigh(all, month * weights.members + from, preferences, shares);
      const each = (sums[slice * COUNTS.length + position] ?? 0) / total;
      const cell = (columns[slice] ?? 0) * COUNTS.length + position;
      for (let member = 0; member < shares.length; member++) {
        const target = targets[member];
        const share = (shares[member] ?? 0) * (portions?.[member] ?? 1);
        if (target) target[cell] = (target[cell] ?? 0) + each * share;
      }
    });
  }
}

function weigh(
  weights: Float32Array,
  start: number,
  preferences: Float32Array | undefined,
  shares: Float64Array,
): number {
  let total = 0;
  for (let member = 0; member < shares.length; member++) {
    const share = (weights[start + member] ?? 0) * (preferences?.[member] ?? 1);
    shares[member] = share;
    total += share;
  }
  return total;
}
