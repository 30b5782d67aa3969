import { expect, test } from "vitest";
import type { Place } from "../../../shared/grid-cells/moveByKey.ts";
import type { FigureKey } from "./figureKeys.ts";
import {
  type Draft,
  type End,
  end,
  type FigureCell,
  type Figures,
  press,
  type Sheet,
  type Step,
} from "./figures.ts";
import { startEdit } from "./numericEdit.ts";

/** `KEYS=6` tries all rows of six keys, 16 million for each cell. */
const { KEYS = "5" } = process.env;

/** Nothing can be entered in the last cell, nor in the headers. */
const FIGURES = [[], ["A1", "B1"], ["A2"]];
const nameCell = ({ row, column }: Place) => FIGURES[row]?.[column];

const sheet: Sheet = {
  rowCount: 2,
  columnCount: 2,
  rowsInView: 2,
  isForFigure: (place) => nameCell(place) !== undefined,
  begin: (place, key) => {
    const cell = { shown: nameCell(place) } as FigureCell;
    const start = startEdit("0", ".", key);
    return cell.shown && start ? { ...start, cell } : undefined;
  },
  isClear: ({ text }) => /^-?\d*$/.test(text),
};

const plain = { shiftKey: false, ctrlKey: false, metaKey: false, altKey: false, repeat: false };
const OTHERS: readonly FigureKey[] = [
  ...["-", "Backspace", "Enter", "Tab", "Escape", "F2", "k", "PageUp", "PageDown"],
  ...["ArrowDown", "ArrowUp", "ArrowRight", "ArrowLeft"],
]
  .map((key): FigureKey => ({ ...plain, key }))
  .concat({ ...plain, key: "Tab", shiftKey: true }, { ...plain, key: "ArrowDown", repeat: true });

/** What somebody has in mind who looks at nothing but the paper: a figure, or that none is being typed. */
interface Mind {
  /** The cell that was marked at its beginning, if figures can be entered there. */
  readonly cell?: string | undefined;
  /** Each digit is typed only once, and so known wherever it ends. */
  readonly typed: string;
  /** It was opened by Enter or F2, or an arrow has led back in it. */
  readonly isCorrected?: boolean;
}

function begin(key: string, cell: string | undefined): Mind | undefined {
  // No figure begins with a sign.
  if (/^[\d-]$/.test(key)) return { cell: key === "-" ? undefined : cell, typed: key };
  if (cell && key === "Backspace") return { cell, typed: "" };
  return cell && /^(Enter|F2)$/.test(key) ? { cell, typed: "", isCorrected: true } : undefined;
}

function goOn(mind: Mind, key: string): Mind | undefined {
  const { cell, typed, isCorrected } = mind;
  if (/^[\d-]$/.test(key)) return { ...mind, typed: typed + key };
  if (key === "Backspace") return mind;
  if (!cell) return undefined;
  // In an empty field, there is nothing to go back to.
  if (key === "ArrowLeft") return typed === "" ? mind : { ...mind, isCorrected: true };
  return /^(k|F2)$/.test(key) || (key === "ArrowRight" && isCorrected) ? mind : undefined;
}

/** Says what is wrong with the end of a figure, if anything is. */
function judge({ saved, lost }: End, { cell, typed }: Mind, done: readonly unknown[]) {
  const { text = "" } = saved ?? lost ?? {};
  for (const digit of "123456789") {
    if (typed.includes(digit) && !text.includes(digit)) return "a digit is gone";
    if (!typed.includes(digit) && text.includes(digit)) return "two figures became one";
  }
  if (saved && saved.cell?.shown !== cell) return "it went to another cell";
  return saved && done.includes(cell) ? "it has replaced another one" : undefined;
}

interface Typist {
  readonly figures: Figures;
  readonly caret: number;
  readonly mind?: Mind | undefined;
  /** The cells whose figures were saved since somebody has gone back, or stayed there by Enter. */
  readonly done: readonly unknown[];
}

/** What a browser does to a field: gives its text and the caret. */
function write({ text, selection }: Draft, caret: number, key: string): readonly [string, number] {
  const isAll = selection === "all" && text !== "";
  const [from, to] = isAll ? [0, text.length] : [caret, caret];
  if (key === "ArrowLeft") return [text, isAll ? from : Math.max(0, caret - 1)];
  if (key === "ArrowRight") return [text, isAll ? to : Math.min(text.length, caret + 1)];
  if (key.length === 1) return [text.slice(0, from) + key + text.slice(to), from + 1];
  if (key !== "Backspace") return [text, caret];
  const start = isAll ? from : Math.max(0, from - 1);
  return [text.slice(0, start) + text.slice(to), start];
}

/** Presses a key. Nothing follows once the grid is only read, or when something is wrong. */
function follow(typist: Typist, key: FigureKey): Typist | string | undefined {
  const { figures, caret, mind, done } = typist;
  const { draft: before } = figures;
  const isAtEnd = before?.selection === "all" || caret === before?.text.length;
  const step = press(figures, key, sheet, isAtEnd);
  const isEnd = before && !step.draft && key.key !== "Escape";
  const fault = isEnd && mind && judge(step, mind, done);
  if (fault) return fault;
  if (!step.isUnderWay && /Tab|Arrow|Page/.test(key.key)) return undefined;
  if (before && step.isFor === "field")
    return settle(typist, key, step, write(before, caret, key.key));
  const text = step.draft?.text ?? "";
  return settle(typist, key, step, [text, before ? caret : text.length]);
}

function settle(
  { figures: { at, draft: before }, mind, done }: Typist,
  { key, shiftKey }: FigureKey,
  { draft, saved, ...step }: Step,
  [text, caret]: readonly [string, number],
): Typist {
  // What can't be understood stays open.
  const isOpen = before && draft && key === "Enter";
  const meant = mind ? (isOpen ? mind : goOn(mind, key)) : begin(key, nameCell(at));
  const isTakenOut = before?.selection === "all" || key === "Backspace";
  const typed = [...(meant?.typed ?? "")].filter((sign) => !isTakenOut || text.includes(sign));
  const isBack = step.at !== at && (shiftKey || /Up|Left/.test(key));
  return {
    figures: { at: step.at, isUnderWay: step.isUnderWay, draft: draft && { ...draft, text } },
    caret,
    mind: meant && { ...meant, typed: typed.join("") },
    done: isBack || key === "Enter" ? [] : [...done, saved?.cell?.shown],
  };
}

/** Presses all keys in all orders. Gives the first ones that lead to a fault. */
function search(typist: Typist, turn = 1, last = ""): string | undefined {
  const { figures, mind, done } = typist;
  const fault = mind && judge(end(figures.draft, sheet.isClear), mind, done);
  if (fault || turn > Number(KEYS)) return fault;
  for (const key of [{ ...plain, key: String(turn) }, ...OTHERS]) {
    // Held is what was pressed before.
    const next = key.repeat && key.key !== last ? undefined : follow(typist, key);
    const found = typeof next === "object" ? search(next, turn + 1, key.key) : next;
    if (found) return `${key.shiftKey ? "Shift+" : ""}${key.key}, ${found}`;
  }
  return undefined;
}

test.each([
  { row: 1, column: 0 },
  { row: 1, column: 1 },
  { row: 2, column: 0 },
])("whatever keys follow each other, each figure is for the cell that was marked: %o", (at) => {
  const figures = { at, isUnderWay: false };
  expect(search({ figures, caret: 0, done: [] })).toBeUndefined();
});
