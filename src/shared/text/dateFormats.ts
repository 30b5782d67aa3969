import { type Language, languageOf } from "./texts.ts";

export interface DateFormats {
  readonly yearMonth: string;
  readonly yearMonthDay: string;
  /** Date and time of a comment in the knowledge manager. */
  readonly kmanFormat: string;
}

const dateFormats: Readonly<Record<Language, DateFormats>> = {
  english: { yearMonth: "m/Y", yearMonthDay: "m/d/Y", kmanFormat: "F d, Y \\a\\t g:i A" },
  german: { yearMonth: "Y/m", yearMonthDay: "Y/m/d", kmanFormat: "j. F Y G:i:s" },
  spanish: { yearMonth: "m/Y", yearMonthDay: "d/m/Y", kmanFormat: "j \\d\\e F \\d\\e Y G:i:s" },
  portuguese: { yearMonth: "m/Y", yearMonthDay: "d/m/Y", kmanFormat: "j \\d\\e F \\d\\e Y G:i:s" },
  japanese: { yearMonth: "Y/m", yearMonthDay: "Y/m/d", kmanFormat: "d F Y G:i" },
  chinese: { yearMonth: "Y/m", yearMonthDay: "Y/m/d", kmanFormat: "d F Y G:i" },
  french: { yearMonth: "m/Y", yearMonthDay: "d/m/Y", kmanFormat: "j F Y G:i:s" },
};

/** The date formats of a language; one that the client does not speak gives the English ones. */
export function dateFormatsOf(language: string): DateFormats {
  return dateFormats[languageOf(language)];
}

const two = (value: number) => String(value).padStart(2, "0");

const parts: Readonly<Record<string, (date: Date) => string>> = {
  d: (date) => two(date.getDate()),
  j: (date) => String(date.getDate()),
  m: (date) => two(date.getMonth() + 1),
  // Month names are English in every language.
  F: (date) => date.toLocaleString("en-US", { month: "long" }),
  Y: (date) => String(date.getFullYear()).padStart(4, "0"),
  G: (date) => String(date.getHours()),
  g: (date) => String(date.getHours() % 12 || 12),
  i: (date) => two(date.getMinutes()),
  s: (date) => two(date.getSeconds()),
  A: (date) => (date.getHours() < 12 ? "AM" : "PM"),
};

/** Writes a day and its time as the language has them. */
export function formatMoment(date: Date, language: string): string {
  return formatDate(date, `${dateFormatsOf(language).yearMonthDay} G:i`);
}

/** Writes a local time. A letter that stands for a part of it is meant literally after a backslash. */
export function formatDate(date: Date, format: string): string {
  return format.replace(
    /\\(.)|([djmFYGgisA])/g,
    (_, literal?: string, code = "") => literal ?? parts[code]?.(date) ?? "",
  );
}
