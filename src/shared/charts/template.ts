export interface TemplateContext {
  readonly [name: string]: unknown;
}

export interface Writing {
  readonly locale: string;
  /** Writes what has no pattern of its own. */
  readonly write?: (value: unknown) => string;
}

const MOST_DECIMALS = 20;

/** By locale and pattern: making one takes a browser long. */
const formats = new Map<string, Intl.NumberFormat>();

function valueAt(context: unknown, path: string): unknown {
  return path.split(".").reduce<unknown>((value, name) => {
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, name))
      return undefined;
    return (value as TemplateContext)[name];
  }, context);
}

/** Reads ",.1f": one decimal, and thousands apart. */
function formatOf(pattern: string, locale: string): Intl.NumberFormat | undefined {
  const key = `${locale} ${pattern}`;
  const known = formats.get(key);
  if (known) return known;
  const [, comma, decimals = "0"] = /^(,?)(?:\.(\d+))?f$/.exec(pattern) ?? [];
  if (comma === undefined) return undefined;
  const digits = Math.min(Number(decimals), MOST_DECIMALS);
  const format = new Intl.NumberFormat(locale, {
    useGrouping: comma !== "",
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  });
  formats.set(key, format);
  return format;
}

/**
 * Fills places such as {point.name} and {point.y:,.1f} from the context. What it lacks stays empty,
 * and so does what nobody here understands.
 */
export function fillTemplate(
  template: string,
  context: TemplateContext,
  { locale, write = String }: Writing,
): string {
  return template.replace(/\{([^{}]*)\}/g, (_, place: string) => {
    const [, path = "", pattern] = /^([\w.]+)(?::(.*))?$/.exec(place) ?? [];
    const value = valueAt(context, path) ?? "";
    if (value === "" || Number.isNaN(value)) return "";
    if (pattern === undefined) return write(value);
    return typeof value === "number"
      ? (formatOf(pattern, locale)?.format(value) ?? "")
      : write(value);
  });
}
