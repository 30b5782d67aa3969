import {
  type DateRange,
  type Day,
  formatPeriod,
  splitRange,
  type TimeUnit,
  unitAround,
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
export interface Weekly {
  readonly resolution: Resolution;
  /** The last day of the week. 0 is Monday. */
  readonly weekEnding: number;
}

export function isPeriodTable(resolution: Resolution): boolean {
  return resolution === RESOLUTION.quarter;
}

export function periodOf(day: Day, { resolution, weekEnding }: Weekly): DateRange {
  return unitAround(day, UNITS[resolution], weekEnding);
}

/** Returns the period that is `count` periods before that of the day. */
export function periodBefore(day: Day, count: number, division: Weekly): DateRange {
  const period = periodOf(day, division);
  return count === 0 ? period : periodBefore(period.first - 1, count - 1, division);
}

export function wholePeriods({ first, last }: DateRange, division: Weekly): DateRange {
  return { first: periodOf(first, division).first, last: periodOf(last, division).last };
}

/** Returns all periods that overlap with these dates. */
export function listPeriods(division: Weekly, known: DateRange): DateRange[] {
  const { resolution, weekEnding } = division;
  return splitRange(wholePeriods(known, division), UNITS[resolution], weekEnding);
}

export function namePeriod(period: DateRange): string {
  return formatPeriod(period, "quarter");
}
