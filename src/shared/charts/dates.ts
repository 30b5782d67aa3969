type DatePart = (date: Date, locale: string) => string;

function two(value: number): string {
  return String(value).padStart(2, "0");
}

const names = new Map<string, string>();

/** The name of a date's month or weekday. Writing one takes long, and there are few. */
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
    // A page that was translated into Persian would else name the months of another calendar.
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

/** A month with its day and year, in whatever order. */
const MONTH = /(?:(%[de]) )?(%[Bb])(?: (%[de]))?(?:,? (%[Yy]))?/g;

/** In Japanese and Chinese, months have numbers: "1月 26" would be a day, and not the January of 2026. */
function inOwnOrder(format: string, locale: string): string {
  if (!/^(?:ja|zh)/.test(locale)) return format;
  return format.replace(MONTH, (_, first, month, second, year) => {
    const day = first ?? second;
    return `${year ? `${year}年` : ""}${month}${day ? `${day}日` : ""}`;
  });
}

/** Writes a time value, in UTC, after a format such as "%e %b %Y". */
export function formatTime(time: number, format: string, locale: string): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return "";
  return inOwnOrder(format, locale).replace(/%([A-Za-z%])/g, (place, letter: string) => {
    if (letter === "%") return "%";
    return parts[letter]?.(date, locale) ?? place;
  });
}
