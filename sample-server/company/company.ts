import { type DateRange, firstDayOfMonth, LATEST_DAY, monthOf, toDay } from "./calendar.ts";
import { type Dimension, type DimensionId, makeDimensions } from "./dimensions.ts";
import { type History, makeHistory } from "./history.ts";

/** The retail chain whose figures the sample dashboards show. Whoever makes one may share it. */
export interface Company {
  /** From the first day with figures until today. */
  readonly days: DateRange;
  readonly dimensions: ReturnType<typeof makeDimensions>;
  readonly history: History;
  /** Dimensions of which only some members count, for whoever groups by a collection. */
  readonly groups?: readonly Dimension[];
}

const YEARS = 4;

export function makeCompany({ today = LATEST_DAY, seed = 1904 } = {}): Company {
  const last = toDay(today);
  const month = monthOf(last);
  const days = { first: firstDayOfMonth(month - (month % 12) - (YEARS - 1) * 12), last };
  const dimensions = makeDimensions();
  return { days, dimensions, history: makeHistory(days, dimensions, seed) };
}

export function listDimensions({ dimensions }: Company): readonly Dimension[] {
  return Object.values(dimensions);
}

/** As dashboards name their dimensions. A part of one has no id. */
export function findDimensionId(
  { dimensions }: Company,
  wanted: Dimension | undefined,
): DimensionId | undefined {
  const ids = Object.keys(dimensions) as DimensionId[];
  return ids.find((id) => dimensions[id] === wanted);
}

export function findDimension(
  company: Company,
  keyId: unknown,
  dimId: unknown,
): Dimension | undefined {
  // Clients write -1 for "no dimension", too.
  const wanted = typeof dimId === "number" && dimId >= 0 ? dimId : undefined;
  return listDimensions(company).find(
    (dimension) => dimension.keyId === keyId && dimension.dimId === wanted,
  );
}

/** What people have chosen among the members of this dimension. */
export function listGroups({ groups = [] }: Company, { keyId, dimId }: Dimension): Dimension[] {
  return groups.filter((group) => group.keyId === keyId && group.dimId === dimId);
}
