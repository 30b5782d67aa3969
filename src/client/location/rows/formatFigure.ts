import { getNumberFormat } from "../../../shared/core/numbers.ts";

/**
 * Formats numbers for the user's language. Texts stay unchanged, because the server has already formatted
 * them.
 */
export function formatFigure(value: unknown, format: Intl.NumberFormatOptions = {}): string {
  if (typeof value !== "number") return String(value ?? "");
  return getNumberFormat(document.documentElement.lang || undefined, format).format(value);
}
