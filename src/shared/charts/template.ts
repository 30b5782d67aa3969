import {
  countNeededDecimals,
  formatNumbers,
  getNumberFormat,
  removeRoundingError,
} from "../core/numbers.ts";

export interface TemplateContext {
  readonly [name: string]: unknown;
}

export interface TemplateSettings {
  readonly locale: string;
  /** Formats values whose placeholder has no pattern, such as "{value}". */
  readonly formatWithoutPattern?: (value: unknown) => string;
}

const MAX_DECIMALS = 20;

function valueAt(context: unknown, path: string): unknown {
  return path.split(".").reduce<unknown>((value, name) => {
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, name))
      return undefined;
    return (value as TemplateContext)[name];
  }, context);
}

/**
 * The pattern ",.1f" means one decimal, and separators between thousands. Returns "" for an unknown pattern.
 */
function formatByPattern(pattern: string, value: number, locale: string): string {
  const [, comma, decimals = "0"] = /^(,?)(?:\.(\d+))?f$/.exec(pattern) ?? [];
  if (comma === undefined) return "";
  const digits = Math.min(Number(decimals), MAX_DECIMALS);
  const format = {
    useGrouping: comma !== "",
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  };
  return getNumberFormat(locale, format).format(value);
}

/** Keeps all digits, and adds no separators, because the number may be a year. */
function formatUngrouped(value: unknown, locale: string): string {
  // Whole numbers need no formatter, which would be slow for thousands of points.
  if (typeof value !== "number" || Number.isSafeInteger(value)) return String(value);
  return getNumberFormat(locale, {
    useGrouping: false,
    maximumFractionDigits: MAX_DECIMALS,
  }).format(removeRoundingError(value));
}

/**
 * Replaces placeholders such as `{point.name}` and `{point.y:,.1f}` by values of the context. Missing values
 * and unknown patterns become empty.
 */
export function fillTemplate(
  template: string,
  context: TemplateContext,
  { locale, formatWithoutPattern = (value) => formatUngrouped(value, locale) }: TemplateSettings,
): string {
  return template.replace(/\{([^{}]*)\}/g, (_, placeholder: string) => {
    const [, path = "", pattern] = /^([\w.]+)(?::(.*))?$/.exec(placeholder) ?? [];
    const value = valueAt(context, path) ?? "";
    if (value === "" || Number.isNaN(value)) return "";
    if (pattern === undefined) return formatWithoutPattern(value);
    return typeof value === "number"
      ? formatByPattern(pattern, value, locale)
      : formatWithoutPattern(value);
  });
}

/**
 * Increases the decimals in the template if values would otherwise look the same. For example, rounding could
 * label all ticks of an axis "0%". A single value may be rounded.
 */
function withNeededDecimals(template: string, values: readonly number[]): string {
  const needed = values.length > 1 ? countNeededDecimals(values) : 0;
  return template.replace(
    /\.(\d+)f\}/g,
    (_, decimals: string) => `.${Math.max(Number(decimals), needed)}f}`,
  );
}

/** Shortens large numbers: "20K". A template such as "{value} €" can add a unit. */
export function formatAxisValues(
  values: readonly number[],
  locale: string,
  template?: string,
): string[] {
  const texts = formatNumbers(values, locale);
  if (!template) return texts;
  const format = withNeededDecimals(template, values);
  return texts.map((text, index) =>
    fillTemplate(format, { value: values[index] }, { locale, formatWithoutPattern: () => text }),
  );
}

/**
 * Returns the template of an axis for labels that show values. If the axis shows shares in percent, a
 * template with a percent sign doesn't suit values, and undefined is returned.
 */
export function templateForValueLabels(
  axisTemplate: string | undefined,
  areShares: boolean,
): string | undefined {
  return areShares && axisTemplate?.includes("%") ? undefined : axisTemplate;
}

/** Never shortens the number: "1,250,000" instead of "1.25M". */
export function formatWithAllDigits(value: number, locale: string, template = "{value}"): string {
  const { format } = getNumberFormat(locale, { maximumFractionDigits: MAX_DECIMALS });
  return fillTemplate(
    template,
    { value },
    { locale, formatWithoutPattern: () => format(removeRoundingError(value)) },
  );
}

/** Formats a single value like the labels of an axis. */
export function formatAxisValue(value: number, locale: string, template?: string): string {
  return formatAxisValues([value], locale, template).join("");
}
