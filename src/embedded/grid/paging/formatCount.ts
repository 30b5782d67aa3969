import { addThousandsSeparators } from "../../../shared/core/numbers.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";

/** Returns a text such as "1,234", or "" for NaN. */
export function formatCount(value: number): string {
  return Number.isFinite(value)
    ? addThousandsSeparators(String(Math.trunc(value)), getDecimalSeparator())
    : "";
}
