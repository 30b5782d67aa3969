/** A calendar day, such as "2026-03-02". It has no time zone, and can be compared as a string. */
export type Day = string;

const WEEKDAYS = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];

const pad = (value: number | string, length = 2) => String(value).padStart(length, "0");

export function toDay(year: number | string, month: number | string, day: number | string): Day {
  return `${pad(year, 4)}-${pad(month)}-${pad(day)}`;
}

/** By this hour, servers have loaded the figures of the previous day. */
const MORNING_HOUR = 6;

export function isNight(): boolean {
  return new Date().getHours() < MORNING_HOUR;
}

/**
 * Returns a text that changes when the server may have new figures. At night, the server is still calculating
 * them, so the text is "2026-03-02 at night" until the morning, and then "2026-03-02".
 */
export function getFiguresVersion(): string {
  const now = new Date();
  const today = toDay(now.getFullYear(), now.getMonth() + 1, now.getDate());
  return isNight() ? `${today} at night` : today;
}

/** Reads the day of a server's date, and ignores its time and time zone. Returns "" if there is none. */
export function readDay(serverDate: unknown): Day {
  const [, year, month, day] = /^(\d+)\D(\d+)\D(\d+)/.exec(String(serverDate)) ?? [];
  return year && month && day ? toDay(year, month, day) : "";
}

/** Returns "2026-03-02T00:00:00". With a time zone, the server could shift the date to the previous day. */
export function toServerDate(day: Day): string {
  return day && `${day}T00:00:00`;
}

/** January is 1. */
export function splitDay(day: Day): readonly [year: number, month: number, day: number] {
  const [year = 0, month = 0, date = 0] = day.split("-").map(Number);
  return [year, month, date];
}

/** Sunday is 0. */
export function weekdayOf(day: Day): number {
  return new Date(`${day}T00:00:00Z`).getUTCDay();
}

export function daysOfMonth(year: number, month: number): readonly Day[] {
  const count = new Date(Date.UTC(year, month, 0)).getUTCDate();
  return Array.from({ length: count }, (_, index) => toDay(year, month, index + 1));
}

/**
 * Returns the days of the month on which weeks end. If `isEnd` is false, returns those on which weeks begin.
 */
export function listWeekBoundaries(
  year: number,
  month: number,
  weekEnding: string,
  isEnd: boolean,
): readonly Day[] {
  const lastWeekday = Math.max(0, WEEKDAYS.indexOf(weekEnding.toLowerCase()));
  const weekday = isEnd ? lastWeekday : (lastWeekday + 1) % 7;
  return daysOfMonth(year, month).filter((day) => weekdayOf(day) === weekday);
}
