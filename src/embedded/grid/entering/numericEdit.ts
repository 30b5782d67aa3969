import {
  type ParsedNumber,
  parseNumber,
  toDecimalString,
  toHalfWidth,
} from "../../../shared/core/numbers.ts";
import { formatNumber } from "../../text/pageTexts.ts";

/** The text in the input field when the user begins to edit a cell. */
export interface EditStart {
  readonly text: string;
  readonly selection: "all" | "end";
  /** Whether the first key has replaced the previous figure. */
  readonly isAnew?: boolean;
}

/** Accepts digits and all other characters except letters and spaces. */
export function isFigureKey(key: string): boolean {
  return /^[^\s\p{L}]$/u.test(key);
}

/**
 * Returns the text with which an edit begins, or undefined if the key can't begin one. Without a key, the
 * edit begins with a double click.
 */
export function startEdit(
  shown: unknown,
  decimalSign: string,
  key?: string,
): EditStart | undefined {
  const text = parseShownFigure(shown, decimalSign)?.plain.replace(".", decimalSign) ?? "";
  if (key === undefined || key === "Enter") return { text, selection: "all" };
  if (key === "F2") return { text, selection: "end" };
  if (key === "Backspace") return { text: "", selection: "end", isAnew: true };
  return /^\d$/.test(toHalfWidth(key)) ? { text: key, selection: "end", isAnew: true } : undefined;
}

/** Formats a figure with the unit that its cell contains, such as "12 %". */
export function formatFigureLike(shown: unknown, value: number, decimalSign: string): string {
  const { unit = "" } = parseShownFigure(shown, decimalSign) ?? {};
  return formatNumber(value, decimalSign) + unit;
}

/** An empty text is also valid: the figure then stays as it was. */
export function isUnambiguous(text: string, shown: unknown, decimalSign: string): boolean {
  return text.trim() === "" || parseTypedFigure(text, shown, decimalSign) !== undefined;
}

/**
 * Returns undefined if the text is empty, or if the figure is the same as before. With `isReplacement`, the
 * same figure is returned as well: another user may have changed it since, and cells show rounded figures.
 */
export function parseChangedFigure(
  text: string,
  shown: unknown,
  decimalSign: string,
  isAnew = false,
): number | undefined {
  const value = parseTypedFigure(text, shown, decimalSign);
  const isSame = value === Number(parseShownFigure(shown, decimalSign)?.plain);
  return isSame && !isAnew ? undefined : value;
}

/** The text may contain the unit of the cell, but no other one. Otherwise, "12 %" could mean 12 or 0.12. */
function parseTypedFigure(text: string, shown: unknown, decimalSign: string): number | undefined {
  const typed = parseNumber(text, decimalSign);
  if (!typed || (typed.unit && typed.unit !== parseShownFigure(shown, decimalSign)?.unit))
    return undefined;
  return Number(typed.plain);
}

/** Reads the text of a cell, which may contain thousands separators and a unit. */
function parseShownFigure(shown: unknown, decimalSign: string): ParsedNumber | undefined {
  return typeof shown === "number"
    ? { plain: toDecimalString(shown), unit: "" }
    : parseNumber(String(shown ?? ""), decimalSign);
}
