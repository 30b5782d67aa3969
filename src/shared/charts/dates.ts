type DatePart = (date: Date, locale: string) => string;

function two(value: number): string {
  return String(value).padStart(2, "0");
}

const names = new Map<string, string>();

/** Returns the name of the date's month or weekday. Names are stored, because formatting them is slow. */
function name(
  date: Date,
  locale: string,
  part: "month" | "weekday",
  width: "long" | "short",
): string {
  const place = part === "month" ? date.getUTCMonth() : date.getUTCDay();
  const key = `${locale} ${part} ${width} ${place}`;
  let text = names.get(key);
  if (text === undefined) {
    // Otherwise, texts in Persian would have the months of the Persian calendar.
    const options = { [part]: width, calendar: "gregory", timeZone: "UTC" };
    text = date.toLocaleDateString(locale, options);
    names.set(key, text);
  }
  return text;
}

const parts: { readonly [letter: string]: DatePart } = {
  Y: (date) => String(date.getUTCFullYear()),
  y: (date) => two(date.getUTCFullYear() % 100),
  m: (date) => two(date.getUTCMonth() + 1),
  B: (date, locale) => name(date, locale, "month", "long"),
  b: (date, locale) => name(date, locale, "month", "short"),
  d: (date) => two(date.getUTCDate()),
  e: (date) => String(date.getUTCDate()),
  A: (date, locale) => name(date, locale, "weekday", "long"),
  a: (date, locale) => name(date, locale, "weekday", "short"),
  H: (date) => two(date.getUTCHours()),
  M: (date) => two(date.getUTCMinutes()),
  S: (date) => two(date.getUTCSeconds()),
};

/** Matches a month with its day and year, in any order: "%e %b %Y", "%b %d, %Y". */
const MONTH = /(?:(%[de]) )?(%[Bb])(?: (%[de]))?(?:,? (%[Yy]))?/g;

/**
 * Reorders dates for Japanese and Chinese, where months are numbers. Otherwise, "1月 26" for January 2026
 * would read as 26 January.
 */
function inOwnOrder(format: string, locale: string): string {
  if (!/^(?:ja|zh)/.test(locale)) return format;
  return format.replace(MONTH, (_, first, month, second, year) => {
    const day = first ?? second;
    return `${year ? `${year}年` : ""}${month}${day ? `${day}日` : ""}`;
  });
}

/** Formats a time value in UTC, with a format such as "%e %b %Y". */
export function formatTime(time: number, format: string, locale: string): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return "";
  return inOwnOrder(format, locale).replace(/%([A-Za-z%])/g, (place, letter: string) => {
    if (letter === "%") return "%";
    return parts[letter]?.(date, locale) ?? place;
  });
}
