type FormatDatePart = (date: Date, locale: string) => string;

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}

const cachedNames = new Map<string, string>();

/** Returns "March" or "Thu", for example. Names are cached, because formatting them is slow. */
function getMonthOrWeekdayName(
  date: Date,
  locale: string,
  part: "month" | "weekday",
  width: "long" | "short",
): string {
  const index = part === "month" ? date.getUTCMonth() : date.getUTCDay();
  const key = `${locale} ${part} ${width} ${index}`;
  let text = cachedNames.get(key);
  if (text === undefined) {
    // Without `calendar`, Persian texts would contain the months of the Persian calendar.
    const options = { [part]: width, calendar: "gregory", timeZone: "UTC" };
    text = date.toLocaleDateString(locale, options);
    cachedNames.set(key, text);
  }
  return text;
}

const formatters: { readonly [letter: string]: FormatDatePart } = {
  Y: (date) => String(date.getUTCFullYear()),
  y: (date) => twoDigits(date.getUTCFullYear() % 100),
  m: (date) => twoDigits(date.getUTCMonth() + 1),
  B: (date, locale) => getMonthOrWeekdayName(date, locale, "month", "long"),
  b: (date, locale) => getMonthOrWeekdayName(date, locale, "month", "short"),
  d: (date) => twoDigits(date.getUTCDate()),
  e: (date) => String(date.getUTCDate()),
  A: (date, locale) => getMonthOrWeekdayName(date, locale, "weekday", "long"),
  a: (date, locale) => getMonthOrWeekdayName(date, locale, "weekday", "short"),
  H: (date) => twoDigits(date.getUTCHours()),
  M: (date) => twoDigits(date.getUTCMinutes()),
  S: (date) => twoDigits(date.getUTCSeconds()),
};

/** Matches the placeholders of a month with its day and year, in any order: "%e %b %Y", "%b %d, %Y". */
const MONTH_WITH_DAY_AND_YEAR = /(?:(%[de]) )?(%[Bb])(?: (%[de]))?(?:,? (%[Yy]))?/g;

/**
 * Reorders dates for Japanese and Chinese, where months are numbers. Otherwise, "1月 26" for January 2026
 * would read as 26 January.
 */
function reorderForLocale(format: string, locale: string): string {
  if (!/^(?:ja|zh)/.test(locale)) return format;
  return format.replace(MONTH_WITH_DAY_AND_YEAR, (_, first, month, second, year) => {
    const day = first ?? second;
    return `${year ? `${year}年` : ""}${month}${day ? `${day}日` : ""}`;
  });
}

/** Formats a time value as a UTC date. `format` has placeholders such as "%e %b %Y". */
export function formatUtcDate(time: number, format: string, locale: string): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return "";
  return reorderForLocale(format, locale).replace(
    /%([A-Za-z%])/g,
    (placeholder, letter: string) => {
      if (letter === "%") return "%";
      return formatters[letter]?.(date, locale) ?? placeholder;
    },
  );
}
