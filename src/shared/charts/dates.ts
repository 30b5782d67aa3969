type DatePart = (date: Date, locale: string) => string;

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}

const names = new Map<string, string>();

/** Returns "March" or "Thu", for example. Names are cached, because formatting them is slow. */
function nameOfDatePart(
  date: Date,
  locale: string,
  part: "month" | "weekday",
  width: "long" | "short",
): string {
  const place = part === "month" ? date.getUTCMonth() : date.getUTCDay();
  const key = `${locale} ${part} ${width} ${place}`;
  let text = names.get(key);
  if (text === undefined) {
    // Otherwise, Persian texts would contain the months of the Persian calendar.
    const options = { [part]: width, calendar: "gregory", timeZone: "UTC" };
    text = date.toLocaleDateString(locale, options);
    names.set(key, text);
  }
  return text;
}

const formatters: { readonly [letter: string]: DatePart } = {
  Y: (date) => String(date.getUTCFullYear()),
  y: (date) => twoDigits(date.getUTCFullYear() % 100),
  m: (date) => twoDigits(date.getUTCMonth() + 1),
  B: (date, locale) => nameOfDatePart(date, locale, "month", "long"),
  b: (date, locale) => nameOfDatePart(date, locale, "month", "short"),
  d: (date) => twoDigits(date.getUTCDate()),
  e: (date) => String(date.getUTCDate()),
  A: (date, locale) => nameOfDatePart(date, locale, "weekday", "long"),
  a: (date, locale) => nameOfDatePart(date, locale, "weekday", "short"),
  H: (date) => twoDigits(date.getUTCHours()),
  M: (date) => twoDigits(date.getUTCMinutes()),
  S: (date) => twoDigits(date.getUTCSeconds()),
};

/** Matches a month with its day and year, in any order: "%e %b %Y", "%b %d, %Y". */
const MONTH = /(?:(%[de]) )?(%[Bb])(?: (%[de]))?(?:,? (%[Yy]))?/g;

/**
 * Reorders dates for Japanese and Chinese, where months are numbers. Otherwise, "1月 26" for January 2026
 * would read as 26 January.
 */
function reorderForLocale(format: string, locale: string): string {
  if (!/^(?:ja|zh)/.test(locale)) return format;
  return format.replace(MONTH, (_, first, month, second, year) => {
    const day = first ?? second;
    return `${year ? `${year}年` : ""}${month}${day ? `${day}日` : ""}`;
  });
}

/** Formats a time value as a UTC date. `format` has placeholders such as "%e %b %Y". */
export function formatTime(time: number, format: string, locale: string): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return "";
  return reorderForLocale(format, locale).replace(/%([A-Za-z%])/g, (place, letter: string) => {
    if (letter === "%") return "%";
    return formatters[letter]?.(date, locale) ?? place;
  });
}
