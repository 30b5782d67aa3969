import {
  type DateRange,
  type Day,
  findCalendarUnit,
  formatPeriod,
  splitRange,
  type TimeUnit,
} from "../../company/calendar.ts";

/**
 * The keys of the resolutions. They are the same on all servers, except for those of a company's own periods.
 */
export const RESOLUTION = { day: -1, week: -2, month: -3, hidden: -4, quarter: 1 } as const;

export type Resolution = (typeof RESOLUTION)[keyof typeof RESOLUTION];

export const RESOLUTIONS = [
  { key: RESOLUTION.day, value: "Day" },
  { key: RESOLUTION.week, value: "Week" },
  { key: RESOLUTION.month, value: "Month" },
  { key: RESOLUTION.hidden, value: "Date and time" },
  { key: RESOLUTION.quarter, value: "Quarter" },
] as const;

/** The calendar unit of each resolution. */
export const UNITS: Readonly<Record<Resolution, TimeUnit>> = {
  [RESOLUTION.day]: "day",
  [RESOLUTION.week]: "week",
  [RESOLUTION.month]: "month",
  [RESOLUTION.hidden]: "day",
  [RESOLUTION.quarter]: "quarter",
};

/** In the order of `weekdayOf`. */
export const WEEKDAYS: readonly string[] = [
  "monday",
  "tuesday",
  "wednesday",
  "thursday",
  "friday",
  "saturday",
  "sunday",
];

/** How time is divided into periods. */
export interface PeriodDivision {
  readonly resolution: Resolution;
  /** The last day of the week. 0 is Monday. */
  readonly weekEnding: number;
}

export function hasCompanyPeriods(resolution: Resolution): boolean {
  return resolution === RESOLUTION.quarter;
}

export function findPeriod(day: Day, { resolution, weekEnding }: PeriodDivision): DateRange {
  return findCalendarUnit(day, UNITS[resolution], weekEnding);
}

/** Returns the period that is `count` periods before that of the day. */
export function findEarlierPeriod(day: Day, count: number, division: PeriodDivision): DateRange {
  const period = findPeriod(day, division);
  return count === 0 ? period : findEarlierPeriod(period.first - 1, count - 1, division);
}

export function extendToWholePeriods(
  { first, last }: DateRange,
  division: PeriodDivision,
): DateRange {
  return { first: findPeriod(first, division).first, last: findPeriod(last, division).last };
}

/** Returns all periods that overlap with these dates. */
export function listPeriods(division: PeriodDivision, range: DateRange): DateRange[] {
  const { resolution, weekEnding } = division;
  return splitRange(extendToWholePeriods(range, division), UNITS[resolution], weekEnding);
}

export function formatCompanyPeriod(period: DateRange): string {
  return formatPeriod(period, "quarter");
}
