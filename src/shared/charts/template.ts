import { exact, neededDecimals, numberFormat, writeNumbers } from "../core/numbers.ts";

export interface TemplateContext {
  readonly [name: string]: unknown;
}

export interface Writing {
  readonly locale: string;
  /** Writes what has no pattern of its own. */
  readonly write?: (value: unknown) => string;
}

const MOST_DECIMALS = 20;

function valueAt(context: unknown, path: string): unknown {
  return path.split(".").reduce<unknown>((value, name) => {
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, name))
      return undefined;
    return (value as TemplateContext)[name];
  }, context);
}

/** Follows a pattern such as ",.1f": one decimal, and thousands apart. */
function writeAfter(pattern: string, value: number, locale: string): string {
  const [, comma, decimals = "0"] = /^(,?)(?:\.(\d+))?f$/.exec(pattern) ?? [];
  if (comma === undefined) return "";
  const digits = Math.min(Number(decimals), MOST_DECIMALS);
  const format = {
    useGrouping: comma !== "",
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  };
  return numberFormat(locale, format).format(value);
}

/** All its digits and nothing between them: it may be a year. */
function writeWhole(value: unknown, locale: string): string {
  // Whole numbers need no format, and a chart may have thousands.
  if (typeof value !== "number" || Number.isSafeInteger(value)) return String(value);
  return numberFormat(locale, { useGrouping: false, maximumFractionDigits: MOST_DECIMALS }).format(
    exact(value),
  );
}

/**
 * Fills places such as {point.name} and {point.y:,.1f} from the context. What it lacks stays empty,
 * and so does what nobody here understands.
 */
export function fillTemplate(
  template: string,
  context: TemplateContext,
  { locale, write = (value) => writeWhole(value, locale) }: Writing,
): string {
  return template.replace(/\{([^{}]*)\}/g, (_, place: string) => {
    const [, path = "", pattern] = /^([\w.]+)(?::(.*))?$/.exec(place) ?? [];
    const value = valueAt(context, path) ?? "";
    if (value === "" || Number.isNaN(value)) return "";
    if (pattern === undefined) return write(value);
    return typeof value === "number" ? writeAfter(pattern, value, locale) : write(value);
  });
}

/** Ticks rounded after a pattern would all stand at "0%", or at 0, 3 and 5. A number alone may be rounded. */
function withNeededDecimals(template: string, values: readonly number[]): string {
  const needed = values.length > 1 ? neededDecimals(values) : 0;
  return template.replace(
    /\.(\d+)f\}/g,
    (_, given: string) => `.${Math.max(Number(given), needed)}f}`,
  );
}

/** Numbers as an axis writes them, each in the template if there is one. */
export function formatValues(
  values: readonly number[],
  locale: string,
  template?: string,
): string[] {
  const texts = writeNumbers(values, locale);
  if (!template) return texts;
  const format = withNeededDecimals(template, values);
  return texts.map((text, index) =>
    fillTemplate(format, { value: values[index] }, { locale, write: () => text }),
  );
}

/** How an axis has values written. Where it shows shares, a percent sign is about these. */
export function formatOfValues(given: string | undefined, areShares: boolean): string | undefined {
  return areShares && given?.includes("%") ? undefined : given;
}

/** A number with all its digits, where there is room for them. */
export function formatInFull(value: number, locale: string, template = "{value}"): string {
  const { format } = numberFormat(locale, { maximumFractionDigits: MOST_DECIMALS });
  return fillTemplate(template, { value }, { locale, write: () => format(exact(value)) });
}

/** A number that stands by itself, as its axis would write it. */
export function formatValue(value: number, locale: string, template?: string): string {
  return formatValues([value], locale, template).join("");
}
