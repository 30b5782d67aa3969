/** Days since 1 January 1970. */
export type Day = number;

export type TimeUnit = "day" | "week" | "month" | "quarter" | "year";

/** `last` is included. */
export interface DateRange {
  readonly first: Day;
  readonly last: Day;
}

/** The last day with figures, unless `SampleServer.startDay` has set another. */
export const LATEST_DAY = "2026-12-20";

const MS_PER_DAY = 86_400_000;
const MONTHS = "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec".split(" ");

export function toDay(isoDate: string): Day {
  return Math.floor(Date.parse(isoDate) / MS_PER_DAY);
}

export function toTimestamp(day: Day): number {
  return day * MS_PER_DAY;
}

export function toIsoDate(day: Day): string {
  return new Date(toTimestamp(day)).toISOString().slice(0, 10);
}

/**
 * Returns a date for clients, such as "2026-03-02T00:00:00". Without a time zone, the day is the same
 * everywhere.
 */
export function toIsoDateTime(day: Day): string {
  return `${toIsoDate(day)}T00:00:00`;
}

/** Consecutive months differ by 1, even across years. */
export function countMonthsSinceYearZero(day: Day): number {
  const date = new Date(toTimestamp(day));
  return date.getUTCFullYear() * 12 + date.getUTCMonth();
}

export function yearOf(day: Day): number {
  return Math.floor(countMonthsSinceYearZero(day) / 12);
}

export function firstDayOfMonth(monthsSinceYearZero: number): Day {
  return Date.UTC(Math.floor(monthsSinceYearZero / 12), monthsSinceYearZero % 12) / MS_PER_DAY;
}

/** Returns the day of the week. 0 is Monday. */
export function weekdayOf(day: Day): number {
  return (day + 3) % 7;
}

/** Returns the same days of the year before. 29 February becomes 28 February. */
export function shiftOneYearBack<Range extends DateRange>(range: Range): Range {
  return {
    ...range,
    first: shiftMonthsBack(range.first, 12),
    last: shiftMonthsBack(range.last, 12),
  };
}

function shiftMonthsBack(day: Day, months: number): Day {
  const month = countMonthsSinceYearZero(day);
  const start = firstDayOfMonth(month - months);
  const lastDay = firstDayOfMonth(month - months + 1) - 1;
  return Math.min(start + day - firstDayOfMonth(month), lastDay);
}

const MONTHS_PER_UNIT = { month: 1, quarter: 3, year: 12 } as const;

const SUNDAY = 6;

/** Splits a range into calendar units, such as months. Only the first and the last part may be incomplete. */
export function splitRange<Range extends DateRange>(
  range: Range,
  unit: TimeUnit,
  weekEnding = SUNDAY,
): Range[] {
  const parts: Range[] = [];
  for (let first = range.first; first <= range.last; ) {
    const last = Math.min(findCalendarUnit(first, unit, weekEnding).last, range.last);
    parts.push({ ...range, first, last });
    first = last + 1;
  }
  return parts;
}

/** Returns the whole week, month or other unit that contains the day. */
export function findCalendarUnit(day: Day, unit: TimeUnit, weekEnding: number): DateRange {
  if (unit === "day") return { first: day, last: day };
  if (unit === "week") {
    const last = day + ((weekEnding - weekdayOf(day) + 7) % 7);
    return { first: last - 6, last };
  }
  const months = MONTHS_PER_UNIT[unit];
  const month = Math.floor(countMonthsSinceYearZero(day) / months) * months;
  return { first: firstDayOfMonth(month), last: firstDayOfMonth(month + months) - 1 };
}

function formatDay(day: Day): string {
  const date = new Date(toTimestamp(day));
  return `${date.getUTCDate()} ${MONTHS[date.getUTCMonth()]} ${date.getUTCFullYear()}`;
}

export function formatRange({ first, last }: DateRange): string {
  return first === last ? formatDay(first) : `${formatDay(first)} - ${formatDay(last)}`;
}

/** Returns the name of a range from `splitRange`, such as "Q1 2025". */
export function formatPeriod({ first }: DateRange, unit: TimeUnit): string {
  const month = countMonthsSinceYearZero(first);
  const year = Math.floor(month / 12);
  if (unit === "year") return String(year);
  if (unit === "quarter") return `Q${Math.floor((month % 12) / 3) + 1} ${year}`;
  if (unit === "month") return `${MONTHS[month % 12]} ${year}`;
  return formatDay(first);
}

/** The ranges that widgets and the date filter of a dashboard offer. */
export const DATE_CHOICES = {
  yearToDate: "Year to date",
  last12Months: "Last 12 months",
  last13Weeks: "Last 13 weeks",
  last30Days: "Last 30 days",
  monthToDate: "Month to date",
  lastYear: "Last year",
  allYears: "All years",
} as const;

export type DateChoice = keyof typeof DATE_CHOICES;

export function findDateChoice(label: unknown): DateChoice | undefined {
  const choices = Object.keys(DATE_CHOICES) as DateChoice[];
  return choices.find((choice) => DATE_CHOICES[choice] === label);
}

export function resolveDateChoice(choice: DateChoice, availableDates: DateRange): DateRange {
  const today = availableDates.last;
  const month = countMonthsSinceYearZero(today);
  const thisYear = firstDayOfMonth(month - (month % 12));
  switch (choice) {
    case "yearToDate":
      return { first: thisYear, last: today };
    case "last12Months":
      return { first: firstDayOfMonth(month - 11), last: today };
    case "last13Weeks":
      return { first: today - weekdayOf(today) - 12 * 7, last: today };
    case "last30Days":
      return { first: today - 29, last: today };
    case "monthToDate":
      return { first: firstDayOfMonth(month), last: today };
    case "lastYear":
      return { first: firstDayOfMonth(month - (month % 12) - 12), last: thisYear - 1 };
    case "allYears":
      return availableDates;
  }
}
