import { numberFormat } from "../../../shared/core/numbers.ts";

/** Numbers as charts write them. What comes as a text is written already. */
export function writeFigure(value: unknown, format: Intl.NumberFormatOptions = {}): string {
  if (typeof value !== "number") return String(value ?? "");
  return numberFormat(document.documentElement.lang || undefined, format).format(value);
}
