import {
  type ParsedNumber,
  parseNumber,
  toDecimalString,
  toHalfWidthCharacters,
} from "../../../shared/core/numbers.ts";
import { formatNumber } from "../../text/pageTexts.ts";

/** The text in the input field when the user begins to edit a cell, and what is selected in it. */
export interface EditStart {
  readonly text: string;
  readonly selection: "all" | "end";
  /** Whether the user types a new figure, instead of correcting the previous one. */
  readonly isReplacement?: boolean;
}

/**
 * Whether a typed character can be part of a figure. True for all characters except letters and spaces,
 * because figures can contain signs and units.
 */
export function canBeInFigure(key: string): boolean {
  return /^[^\s\p{L}]$/u.test(key);
}

/**
 * Returns the text with which the input field opens, or undefined if this key doesn't open it. After a double
 * click, there is no key.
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
  return /^\d$/.test(toHalfWidthCharacters(key))
    ? { text: key, selection: "end", isReplacement: true }
    : undefined;
}

/** Formats a figure with the unit that its cell contains, such as "12 %". */
export function formatWithUnitOf(cellContent: unknown, value: number, decimalSign: string): string {
  const { unit = "" } = parseCellContent(cellContent, decimalSign) ?? {};
  return formatNumber(value, decimalSign) + unit;
}

/** Whether the text can be saved. An empty text can, too: the cell then keeps its figure. */
export function isValidFigureText(
  text: string,
  cellContent: unknown,
  decimalSign: string,
): boolean {
  return text.trim() === "" || parseTypedFigure(text, cellContent, decimalSign) !== undefined;
}

/**
 * Returns the typed figure. Returns undefined if the text is empty, or if the figure is the same as before.
 * With `isReplacement`, also returns the same figure, because the cell may show a rounded one, and another
 * user may have changed it.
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

/**
 * Reads a typed figure. It may have the unit of the cell, but no other one. Otherwise, "12 %" could mean 12
 * or 0.12.
 */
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
