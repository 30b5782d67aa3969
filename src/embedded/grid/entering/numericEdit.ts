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
  readonly isReplacement?: boolean;
}

/** Accepts digits and all other characters except letters and spaces. */
export function canBeInFigure(key: string): boolean {
  return /^[^\s\p{L}]$/u.test(key);
}

/**
 * Returns the text with which an edit begins, or undefined if the key can't begin one. Without a key, the
 * edit begins with a double click.
 */
export function startEdit(
  cellContent: unknown,
  decimalSign: string,
  key?: string,
): EditStart | undefined {
  const text = parseCellContent(cellContent, decimalSign)?.plain.replace(".", decimalSign) ?? "";
  if (key === undefined || key === "Enter") return { text, selection: "all" };
  if (key === "F2") return { text, selection: "end" };
  if (key === "Backspace") return { text: "", selection: "end", isReplacement: true };
  return /^\d$/.test(toHalfWidth(key))
    ? { text: key, selection: "end", isReplacement: true }
    : undefined;
}

/** Formats a figure with the unit that its cell contains, such as "12 %". */
export function formatWithUnitOf(cellContent: unknown, value: number, decimalSign: string): string {
  const { unit = "" } = parseCellContent(cellContent, decimalSign) ?? {};
  return formatNumber(value, decimalSign) + unit;
}

/** An empty text is also valid: the figure then stays as it was. */
export function isValidInput(text: string, cellContent: unknown, decimalSign: string): boolean {
  return text.trim() === "" || parseTypedFigure(text, cellContent, decimalSign) !== undefined;
}

/**
 * Returns undefined if the text is empty, or if the figure is the same as before. With `isReplacement`, the
 * same figure is returned as well: another user may have changed it since, and cells show rounded figures.
 */
export function parseChangedFigure(
  text: string,
  cellContent: unknown,
  decimalSign: string,
  isReplacement = false,
): number | undefined {
  const value = parseTypedFigure(text, cellContent, decimalSign);
  const isSame = value === Number(parseCellContent(cellContent, decimalSign)?.plain);
  return isSame && !isReplacement ? undefined : value;
}

/** The text may contain the unit of the cell, but no other one. Otherwise, "12 %" could mean 12 or 0.12. */
function parseTypedFigure(
  text: string,
  cellContent: unknown,
  decimalSign: string,
): number | undefined {
  const typed = parseNumber(text, decimalSign);
  if (!typed || (typed.unit && typed.unit !== parseCellContent(cellContent, decimalSign)?.unit))
    return undefined;
  return Number(typed.plain);
}

/** Reads the text of a cell, which may contain thousands separators and a unit. */
function parseCellContent(cellContent: unknown, decimalSign: string): ParsedNumber | undefined {
  return typeof cellContent === "number"
    ? { plain: toDecimalString(cellContent), unit: "" }
    : parseNumber(String(cellContent ?? ""), decimalSign);
}
