import { groupThousands } from "../../../shared/core/numbers.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";

/** With its thousands apart; empty for what is no number. */
export function formatCount(value: number): string {
  return Number.isFinite(value) ? groupThousands(String(Math.trunc(value)), getDecimalSign()) : "";
}
