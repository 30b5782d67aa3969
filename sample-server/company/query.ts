import { countMonthsSinceYearZero, type DateRange, splitRange } from "./calendar.ts";
import type { Company } from "./company.ts";
import { CUSTOMERS_PER_STORE, type Dimension } from "./dimensions.ts";
import { BASE_FIGURES, type BaseFigure, type Measure } from "./measures.ts";
import {
  calculateIncludedShares,
  findIncludedParts,
  makeFilterTest,
  splitRowsIntoParts,
} from "./memberParts.ts";
import type { SalesHistory } from "./salesHistory.ts";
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

export interface FigureQuery {
  readonly measures: readonly Measure[];
  readonly by?: readonly Dimension[];
  readonly periods: readonly Period[];
  readonly filters?: readonly Filter[];
}

/**
 * The sums of all base figures in each period, for one member or one combination of members. For a total, add
 * the rows before you calculate a measure: the margin rate of two stores is not the mean of their rates.
 */
export type FigureRow = Float64Array;

const FIGURE_INDEXES = Object.fromEntries(BASE_FIGURES.map((count, position) => [count, position]));

export function calculateMeasure(row: FigureRow, measure: Measure, period = 0): number {
  const start = period * BASE_FIGURES.length;
  const [one = "", other = ""] = measure.baseFigures;
  return measure.compute(
    row[start + (FIGURE_INDEXES[one] ?? 0)] ?? 0,
    row[start + (FIGURE_INDEXES[other] ?? 0)] ?? 0,
  );
}

export function sumRows(rows: readonly FigureRow[]): FigureRow {
  const sum = new Float64Array(rows[0]?.length ?? 0);
  for (const row of rows)
    for (let cell = 0; cell < sum.length; cell++) sum[cell] = (sum[cell] ?? 0) + (row[cell] ?? 0);
  return sum;
}

export function isEmptyRow(row: FigureRow): boolean {
  return row.every((count) => count === 0);
}

/**
 * Returns a row for each member, in the order of the dimension. With several dimensions, there is a row for
 * each combination, and the last dimension changes fastest. Without a dimension, there is a single row.
 */
export function queryFigures(company: Company, query: FigureQuery): FigureRow[] {
  const { by = [], periods } = query;
  const filters = [...(query.filters ?? []), ...by.flatMap(toCollectionFilters)];
  const fullQuery = { ...query, filters };
  const distinctFilters = [...new Set(periods.map((period) => period.filters))];
  if (distinctFilters.every((periodFilters) => periodFilters === undefined))
    return queryWithSameFilters(company, fullQuery);
  const length = (fullQuery.by ?? []).reduce((size, { members }) => size * members.length, 1);
  const rows = Array.from({ length }, () => new Float64Array(periods.length * BASE_FIGURES.length));
  for (const sharedFilters of distinctFilters) {
    const periodIndexes = periods.flatMap((period, periodIndex) =>
      period.filters === sharedFilters ? periodIndex : [],
    );
    const sameFilterQuery = {
      ...fullQuery,
      periods: periodIndexes.map((place) => periods[place] as Period),
      filters: [...filters, ...(sharedFilters ?? [])],
    };
    queryWithSameFilters(company, sameFilterQuery).forEach((row, index) => {
      addToPeriods(row, rows[index], periodIndexes);
    });
  }
  return rows;
}

/** Empty unless the dimension was made of a collection. */
export function toCollectionFilters(dimension: Dimension): Filter[] {
  const { collection } = dimension;
  if (!collection) return [];
  const { hostCodes, isExcluded } = collection;
  return [{ dimension, hostCodes, isExcluded }];
}

/** Like `queryFigures`, but all periods have the same filters. */
function queryWithSameFilters(company: Company, query: FigureQuery): FigureRow[] {
  const { by = [], filters = [] } = query;
  const isPartIncluded = findIncludedParts(filters);
  const keyDimensions = by.map((dimension) =>
    dimension.partsPerMember ? company.dimensions[dimension.key] : dimension,
  );
  const rows = sumFigures(company, { ...query, by: keyDimensions }, isPartIncluded);
  const position = by.findIndex(({ partsPerMember }) => partsPerMember);
  const split = by[position];
  const rowsPerMember = by
    .slice(position + 1)
    .reduce((size, { members }) => size * members.length, 1);
  return split ? splitRowsIntoParts(rows, split, isPartIncluded, rowsPerMember) : rows;
}

function sumFigures(
  company: Company,
  { measures, by = [], periods, filters = [] }: FigureQuery,
  isPartIncluded: readonly boolean[] | undefined,
): FigureRow[] {
  const { history, dimensions } = company;
  const baseFigures = BASE_FIGURES.flatMap((figure, position) =>
    measures.some((measure) => measure.baseFigures.includes(figure)) ? [{ figure, position }] : [],
  );
  const length = by.reduce((product, { members }) => product * members.length, 1);
  const rows = Array.from({ length }, () => new Float64Array(periods.length * BASE_FIGURES.length));
  const stores = findRowOffsets(dimensions.store, by, filters);
  const products = findRowOffsets(dimensions.product, by, filters);
  const customers = findRowOffsets(dimensions.customer, by, filters);
  const includedShares =
    isPartIncluded && calculateIncludedShares(isPartIncluded, dimensions.card.partsPerMember);
  const usedDimensions = [...by, ...filters.map(({ dimension }) => dimension)];
  const splitsCustomers = usedDimensions.some(({ key }) => key === "customer");
  const splitsProducts = usedDimensions.some(
    (dimension) => dimension.key === "product" && dimension !== dimensions.department,
  );
  const plan = planSums(company.days, periods, baseFigures, splitsCustomers || splitsProducts);

  const toPeriods = plan.slices.map(({ period }) => period);
  stores.forEach((storeOffset, store) => {
    const from = store * CUSTOMERS_PER_STORE;
    const customerOffsets = Array.from(customers.subarray(from, from + CUSTOMERS_PER_STORE));
    if (storeOffset < 0 || customerOffsets.every((offset) => offset < 0)) return;
    const shares = {
      weights: history.customerWeights,
      from,
      ...(includedShares && { portions: includedShares.subarray(from) }),
    };
    const parts = sumStoreByProduct(history, dimensions, store, products, plan, splitsProducts);
    for (const [productOffset, part] of parts) {
      const rowIndex = storeOffset + productOffset;
      if (splitsCustomers) {
        const targets = customerOffsets.map((customer) =>
          customer < 0 ? undefined : rows[rowIndex + customer],
        );
        distribute(part, targets, shares, plan, toPeriods);
      } else addToPeriods(part, rows[rowIndex], toPeriods);
    }
  });
  return rows;
}

/**
 * The index of a row in the result is the sum of three offsets: those of its store, product and customer.
 * Returns the offsets for one of these keys. They are negative for excluded members.
 */
function findRowOffsets(
  key: Dimension,
  by: readonly Dimension[],
  filters: readonly Filter[],
): Int32Array {
  const offsets = new Int32Array(key.members.length);
  let stride = 1;
  for (const dimension of by.toReversed()) {
    if (dimension.key === key.key) {
      dimension.memberOf.forEach((member, position) => {
        offsets[position] = (offsets[position] ?? 0) + member * stride;
      });
    }
    stride *= dimension.members.length;
  }
  for (const filter of filters) {
    const { dimension } = filter;
    if (dimension.key !== key.key || dimension.partsPerMember) continue;
    const passes = makeFilterTest(filter);
    const isExcluded = dimension.members.map(({ hostCode }) => !passes(hostCode));
    dimension.memberOf.forEach((member, position) => {
      if (isExcluded[member]) offsets[position] = -1;
    });
  }
  return offsets;
}

/**
 * Which sums to calculate. The days are cut into slices in which the weights of products and customers don't
 * change.
 */
interface SumPlan {
  readonly baseFigures: readonly { readonly figure: BaseFigure; readonly position: number }[];
  readonly slices: readonly Slice[];
}

interface Slice {
  /** Indexes of days in the history. */
  readonly first: number;
  readonly last: number;
  readonly month: number;
  readonly period: number;
  readonly isEndOfPeriod: boolean;
}

function planSums(
  days: DateRange,
  periods: readonly DateRange[],
  baseFigures: SumPlan["baseFigures"],
  isSplitByMonth: boolean,
): SumPlan {
  const slices = periods.flatMap((period, position) => {
    const available = {
      first: Math.max(period.first, days.first),
      last: Math.min(period.last, days.last),
    };
    if (available.first > available.last) return [];
    return (isSplitByMonth ? splitRange(available, "month") : [available]).map(
      ({ first, last }) => ({
        first: first - days.first,
        last: last - days.first,
        month: countMonthsSinceYearZero(first) - countMonthsSinceYearZero(days.first),
        period: position,
        isEndOfPeriod: last === available.last,
      }),
    );
  });
  return { baseFigures, slices };
}

/** Returns the sums of one store, by the offsets of its products (see `findRowOffsets`). */
function sumStoreByProduct(
  history: SalesHistory,
  dimensions: Company["dimensions"],
  store: number,
  offsets: Int32Array,
  plan: SumPlan,
  splitsProducts: boolean,
): Map<number, FigureRow> {
  const parts = new Map<number, FigureRow>();
  const partAt = (offset = -1) => {
    if (offset < 0) return undefined;
    const part = parts.get(offset) ?? new Float64Array(plan.slices.length * BASE_FIGURES.length);
    parts.set(offset, part);
    return part;
  };
  const { department, product } = dimensions;
  const sameSlices = plan.slices.map((_, slice) => slice);
  let from = 0;
  department.members.forEach((_, position) => {
    const to = department.memberOf.lastIndexOf(position) + 1;
    const targets = Array.from(offsets.subarray(from, to), partAt);
    if (targets.some((target) => target)) {
      const cell = store * department.members.length + position;
      const sums = sumDays(history, cell, plan);
      if (splitsProducts) {
        const localDemand = history.localDemand.subarray(store * product.members.length);
        distribute(
          sums,
          targets,
          { weights: history.productWeights, from, localDemand },
          plan,
          sameSlices,
        );
      } else addToPeriods(sums, targets[0], sameSlices);
    }
    from = to;
  });
  return parts;
}

function sumDays(history: SalesHistory, cell: number, { baseFigures, slices }: SumPlan): FigureRow {
  const days = history.days.last - history.days.first + 1;
  const sums = new Float64Array(slices.length * BASE_FIGURES.length);
  for (const { figure, position } of baseFigures) {
    const daily = history.baseFigures[figure];
    slices.forEach(({ first, last, isEndOfPeriod }, slice) => {
      // Stock must not be added up over days, so use only the last day of a period.
      const start = figure === "stock" ? last : first;
      if (figure === "stock" && !isEndOfPeriod) return;
      let sum = 0;
      for (let day = cell * days + start; day <= cell * days + last; day++) sum += daily[day] ?? 0;
      sums[slice * BASE_FIGURES.length + position] = sum;
    });
  }
  return sums;
}

function addToPeriods(
  sums: FigureRow,
  target: FigureRow | undefined,
  columns: readonly number[],
): void {
  if (!target) return;
  columns.forEach((column, slice) => {
    for (let position = 0; position < BASE_FIGURES.length; position++) {
      const cell = column * BASE_FIGURES.length + position;
      target[cell] = (target[cell] ?? 0) + (sums[slice * BASE_FIGURES.length + position] ?? 0);
    }
  });
}

interface Distribution {
  readonly weights: Weights;
  /** The index of the first member among which the sums are divided. */
  readonly from: number;
  /** For each product, how much more or less of it this store sells than others. */
  readonly localDemand?: Float32Array;
  /** For each member after `from`, the part of its share that passes the filters, from 0 to 1. */
  readonly portions?: Float64Array;
}

/** Divides the sums among all members. The shares of members without a target are dropped. */
function distribute(
  sums: FigureRow,
  targets: readonly (FigureRow | undefined)[],
  { weights, from, localDemand, portions }: Distribution,
  { baseFigures, slices }: SumPlan,
  columns: readonly number[],
): void {
  // Reuse one array, because most of the time of a request is spent here.
  const shares = new Float64Array(targets.length);
  const preferences = localDemand?.subarray(from);
  for (const { figure, position } of baseFigures) {
    const all = weights[figure];
    slices.forEach(({ month }, slice) => {
      const total = fillShares(all, month * weights.members + from, preferences, shares);
      const each = (sums[slice * BASE_FIGURES.length + position] ?? 0) / total;
      const cell = (columns[slice] ?? 0) * BASE_FIGURES.length + position;
      for (let member = 0; member < shares.length; member++) {
        const target = targets[member];
        const share = (shares[member] ?? 0) * (portions?.[member] ?? 1);
        if (target) target[cell] = (target[cell] ?? 0) + each * share;
      }
    });
  }
}

function fillShares(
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
