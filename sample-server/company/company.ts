import {
  countMonthsSinceYearZero,
  type DateRange,
  firstDayOfMonth,
  LATEST_DAY,
  toDay,
} from "./calendar.ts";
import { type Dimension, type DimensionId, makeDimensions } from "./dimensions.ts";
import { makeSalesHistory, type SalesHistory } from "./salesHistory.ts";

/**
 * The retail chain whose figures the sample dashboards show. The object never changes, so callers can share
 * it.
 */
export interface Company {
  /** From the first day with figures until today. */
  readonly days: DateRange;
  readonly dimensions: ReturnType<typeof makeDimensions>;
  readonly history: SalesHistory;
  /** Saved collections, as dimensions by which widgets can be grouped. */
  readonly collectionDimensions?: readonly Dimension[];
}

const YEARS = 4;

export function makeCompany({ today = LATEST_DAY, seed = 1904 } = {}): Company {
  const last = toDay(today);
  const month = countMonthsSinceYearZero(last);
  const days = { first: firstDayOfMonth(month - (month % 12) - (YEARS - 1) * 12), last };
  const dimensions = makeDimensions();
  return { days, dimensions, history: makeSalesHistory(days, dimensions, seed) };
}

export function listDimensions({ dimensions }: Company): readonly Dimension[] {
  return Object.values(dimensions);
}

/** Returns an id such as "store". Undefined if the dimension was made of a collection. */
export function findDimensionId(
  { dimensions }: Company,
  dimension: Dimension | undefined,
): DimensionId | undefined {
  const ids = Object.keys(dimensions) as DimensionId[];
  return ids.find((id) => dimensions[id] === dimension);
}

export function findDimension(
  company: Company,
  keyId: unknown,
  dimId: unknown,
): Dimension | undefined {
  // Clients also send -1 if they mean the key itself.
  const validDimId = typeof dimId === "number" && dimId >= 0 ? dimId : undefined;
  return listDimensions(company).find(
    (dimension) => dimension.keyId === keyId && dimension.dimId === validDimId,
  );
}

/** Returns the dimensions that were made of collections. They contain members of the given dimension. */
export function listCollectionDimensions(
  { collectionDimensions = [] }: Company,
  { keyId, dimId }: Dimension,
): Dimension[] {
  return collectionDimensions.filter((group) => group.keyId === keyId && group.dimId === dimId);
}
