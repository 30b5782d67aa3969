import type { Day } from "../core/days.ts";
import { type Language, toSupportedLanguage } from "./texts.ts";

export interface DateFormats {
  readonly yearMonth: string;
  readonly yearMonthDay: string;
  /** The date and time of a comment in the knowledge manager. */
  readonly commentFormat: string;
}

const dateFormats: Readonly<Record<Language, DateFormats>> = {
  english: { yearMonth: "m/Y", yearMonthDay: "m/d/Y", commentFormat: "F d, Y \\a\\t g:i A" },
  german: { yearMonth: "Y/m", yearMonthDay: "Y/m/d", commentFormat: "j. F Y G:i:s" },
  spanish: { yearMonth: "m/Y", yearMonthDay: "d/m/Y", commentFormat: "j \\d\\e F \\d\\e Y G:i:s" },
  portuguese: {
    yearMonth: "m/Y",
    yearMonthDay: "d/m/Y",
    commentFormat: "j \\d\\e F \\d\\e Y G:i:s",
  },
  japanese: { yearMonth: "Y/m", yearMonthDay: "Y/m/d", commentFormat: "d F Y G:i" },
  chinese: { yearMonth: "Y/m", yearMonthDay: "Y/m/d", commentFormat: "d F Y G:i" },
  french: { yearMonth: "m/Y", yearMonthDay: "d/m/Y", commentFormat: "j F Y G:i:s" },
};

/** Returns the English formats if the client doesn't support the language. */
export function dateFormatsOf(language: string): DateFormats {
  return dateFormats[toSupportedLanguage(language)];
}

const MINUTE_MS = 60_000;

const twoDigits = (value: number) => String(value).padStart(2, "0");

/** Created only once, because creating them takes browsers far longer than using them. */
const nameFormats = {
  month: new Intl.DateTimeFormat("en-US", { month: "long", timeZone: "UTC" }),
  shortMonth: new Intl.DateTimeFormat("en-US", { month: "short", timeZone: "UTC" }),
  shortDay: new Intl.DateTimeFormat("en-US", { weekday: "short", timeZone: "UTC" }),
};

const formatters: Readonly<Record<string, (date: Date) => string>> = {
  d: (date) => twoDigits(date.getUTCDate()),
  j: (date) => String(date.getUTCDate()),
  m: (date) => twoDigits(date.getUTCMonth() + 1),
  n: (date) => String(date.getUTCMonth() + 1),
  // The names of months and days are English in all languages.
  F: (date) => nameFormats.month.format(date),
  M: (date) => nameFormats.shortMonth.format(date),
  D: (date) => nameFormats.shortDay.format(date),
  Y: (date) => String(date.getUTCFullYear()).padStart(4, "0"),
  G: (date) => String(date.getUTCHours()),
  H: (date) => twoDigits(date.getUTCHours()),
  g: (date) => String(date.getUTCHours() % 12 || 12),
  i: (date) => twoDigits(date.getUTCMinutes()),
  s: (date) => twoDigits(date.getUTCSeconds()),
  A: (date) => (date.getUTCHours() < 12 ? "AM" : "PM"),
};

/** The format of the dates that servers write beside figures. */
const DEFAULT_FORMAT = "j M Y";

export function formatDateTime(date: Date): string {
  return formatDate(date, `${DEFAULT_FORMAT} G:i`);
}

export function formatDay(day: Day, format = DEFAULT_FORMAT): string {
  return day && formatUtc(new Date(`${day}T00:00:00Z`), format);
}

/** Formats the local time of a date. A letter after a backslash is written unchanged. */
export function formatDate(date: Date, format: string): string {
  return formatUtc(new Date(date.getTime() - date.getTimezoneOffset() * MINUTE_MS), format);
}

/** Formats the UTC time of a date. Unlike local time, it never skips an hour for daylight saving. */
export function formatUtc(date: Date, format: string): string {
  return format.replace(
    /\\(.)|([DdjmnMFYGHgisA])/g,
    (_, literal?: string, code = "") => literal ?? formatters[code]?.(date) ?? "",
  );
}
