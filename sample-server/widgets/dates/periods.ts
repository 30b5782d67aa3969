import {
  type DateRange,
  type Day,
  firstDayOfMonth,
  formatPeriod,
  monthOf,
  weekdayOf,
} from "../../company/calendar.ts";

/** The keys of resolutions are the same at all servers, but for those of a company's own periods. */
export const RESOLUTION = { day: -1, week: -2, month: -3, hidden: -4, quarter: 1 } as const;

export type Resolution = (typeof RESOLUTION)[keyof typeof RESOLUTION];

export const RESOLUTIONS = [
  { key: RESOLUTION.day, value: "Day" },
  { key: RESOLUTION.week, value: "Week" },
  { key: RESOLUTION.month, value: "Month" },
  { key: RESOLUTION.hidden, value: "Date and time" },
  { key: RESOLUTION.quarter, value: "Quarter" },
] as const;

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

/** Into what periods time is divided. */
export interface Weekly {
  readonly resolution: Resolution;
  /** The weekday with which weeks end. */
  readonly weekEnding: number;
}

export function isPeriodTable(resolution: Resolution): boolean {
  return resolution === RESOLUTION.quarter;
}

/** The period to which a day belongs. */
export function periodOf(day: Day, { resolution, weekEnding }: Weekly): DateRange {
  if (resolution === RESOLUTION.week) {
    const last = day + ((weekEnding - weekdayOf(day) + 7) % 7);
    return { first: last - 6, last };
  }
  if (resolution !== RESOLUTION.month && resolution !== RESOLUTION.quarter) {
    return { first: day, last: day };
  }
  const length = resolution === RESOLUTION.month ? 1 : 3;
  const month = Math.floor(monthOf(day) / length) * length;
  return { first: firstDayOfMonth(month), last: firstDayOfMonth(month + length) - 1 };
}

/** The period that lies so many before the one of a day. */
export function periodBefore(day: Day, count: number, division: Weekly): DateRange {
  const period = periodOf(day, division);
  return count === 0 ? period : periodBefore(period.first - 1, count - 1, division);
}

export function wholePeriods({ first, last }: DateRange, division: Weekly): DateRange {
  return { first: periodOf(first, division).first, last: periodOf(last, division).last };
}

/** The table of a company's own periods, as far as there are figures. */
export function listPeriods(division: Weekly, known: DateRange): DateRange[] {
  const periods: DateRange[] = [];
  for (let day = known.first; day <= known.last; ) {
    const period = periodOf(day, division);
    periods.push(period);
    day = period.last + 1;
  }
  return periods;
}

export function namePeriod(period: DateRange): string {
  return formatPeriod(period, "quarter");
}
