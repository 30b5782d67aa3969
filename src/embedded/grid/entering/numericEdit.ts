import {
  narrow,
  readWritten,
  type WrittenNumber,
  writePlain,
} from "../../../shared/core/numbers.ts";
import { writeNumber } from "../../text/pageTexts.ts";

/** How a cell came to be edited: the key, or a double click. */
export interface EditStart {
  readonly text: string;
  readonly selection: "all" | "end";
  /** Its first key has taken away the figure before. */
  readonly isAnew?: boolean;
}

/** Whether a key writes a part of a figure. No letter does. */
export function isFigureKey(key: string): boolean {
  return /^[^\s\p{L}]$/u.test(key);
}

/** Nothing where a key begins no edit: the first one has to be a digit. */
export function startEdit(
  shown: unknown,
  decimalSign: string,
  key?: string,
): EditStart | undefined {
  const text = readShown(shown, decimalSign)?.plain.replace(".", decimalSign) ?? "";
  if (key === undefined || key === "Enter") return { text, selection: "all" };
  if (key === "F2") return { text, selection: "end" };
  if (key === "Backspace") return { text: "", selection: "end", isAnew: true };
  return /^\d$/.test(narrow(key)) ? { text: key, selection: "end", isAnew: true } : undefined;
}

/** A figure in the way in which its cell shows another one. */
export function writeAs(shown: unknown, value: number, decimalSign: string): string {
  const { unit = "" } = readShown(shown, decimalSign) ?? {};
  return writeNumber(value, decimalSign) + unit;
}

/** Whether it can be told what is meant. Nothing at all leaves the figure as it was. */
export function isClear(text: string, shown: unknown, decimalSign: string): boolean {
  return text.trim() === "" || readTyped(text, shown, decimalSign) !== undefined;
}

/**
 * The figure that was entered; nothing for none, and for the one that the cell had before. If it was typed
 * anew, it counts all the same: somebody else may have entered another one since, and cells round theirs.
 */
export function readEdit(
  text: string,
  shown: unknown,
  decimalSign: string,
  isAnew = false,
): number | undefined {
  const value = readTyped(text, shown, decimalSign);
  const isSame = value === Number(readShown(shown, decimalSign)?.plain);
  return isSame && !isAnew ? undefined : value;
}

/** A unit may be repeated. Another one would mean another figure: 12 % of a whole are 0.12. */
function readTyped(text: string, shown: unknown, decimalSign: string): number | undefined {
  const typed = readWritten(text, decimalSign);
  if (!typed || (typed.unit && typed.unit !== readShown(shown, decimalSign)?.unit))
    return undefined;
  return Number(typed.plain);
}

/** Cells hold figures as they are shown, with thousands apart and units. */
function readShown(shown: unknown, decimalSign: string): WrittenNumber | undefined {
  return typeof shown === "number"
    ? { plain: writePlain(shown), unit: "" }
    : readWritten(String(shown ?? ""), decimalSign);
}
