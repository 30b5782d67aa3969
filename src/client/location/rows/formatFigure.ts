import { getNumberFormat } from "../../../shared/core/numbers.ts";

/** Writes numbers like those in charts. Texts are already formatted by the server. */
export function formatFigure(value: unknown, format: Intl.NumberFormatOptions = {}): string {
  if (typeof value !== "number") return String(value ?? "");
  return getNumberFormat(document.documentElement.lang || undefined, format).format(value);
}
