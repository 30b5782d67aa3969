import {
  type CellMark,
  FIRST_CELL,
  type GridOrder,
  locateMark,
  markAt,
  moveMark,
  updateMark,
} from "../../../shared/grid-cells/CellMark.ts";
import { moveByKeyWithinGrid, type Place } from "../../../shared/grid-cells/moveByKey.ts";
import type { FigureKey } from "./figureKeys.ts";
import {
  applyKey,
  changeText,
  type Draft,
  dropCell,
  type EntryState,
  endEntry,
  type FigureCell,
  finishFigure,
  openFigure,
  type Sheet,
  type Step,
} from "./figures.ts";

/** What a grid shows. There is a row of totals below the others. */
export interface Grid {
  /** Rows with a "?" are still loading. */
  readonly rows: readonly string[];
  /** The rows that the user has requested instead of these, until they arrive. */
  readonly coming?: readonly string[] | undefined;
  readonly columns: readonly string[];
  readonly sid: string;
  /** The figure in all cells. */
  readonly shown: string;
}

/** The figure that the user means to enter, without looking at the screen. */
interface Meant {
  /** The cell that was marked at the first digit, if it accepts figures. */
  readonly cell: string | undefined;
  /** The digits of the figure. Each digit is used only once, so the test can find it wherever it ends up. */
  readonly typed: string;
  /** The figure that the user has opened to correct it. They may leave it unchanged. */
  readonly opened?: string;
  /** Whether the user has opened the figure, or moved the caret back in it. */
  readonly isCorrected?: boolean;
}

/** A user who enters figures in a grid. This must be plain data, because the test compares states as JSON. */
export interface Typist {
  readonly grid: Grid;
  readonly mark: CellMark;
  readonly figures: EntryState;
  readonly caret: number;
  /** The column and row that the user has reached with a key or the mouse. */
  readonly marked: readonly [column: string | undefined, row: string | undefined];
  readonly meant?: Meant | undefined;
  /** The cells that the user has left by going forward, since they last went back. */
  readonly done: readonly string[];
}

/** The next state, or the description of a fault. Undefined if the focus has left the grid. */
export type Next = Typist | string | undefined;

const SUMS = "sums";
/** The start of the id of a row that is still loading. */
const UNKNOWN = "?";

export function startAt(grid: Grid, place: Place): Typist {
  const marked = [grid.columns[0], grid.rows[0]] as const;
  const start = {
    grid,
    mark: FIRST_CELL,
    marked,
    figures: { isUnderWay: false },
    caret: 0,
    done: [],
  };
  return { ...start, ...lead(start, place) };
}

/** The cell B2 and the totals don't accept figures. */
function sheetOf({ grid, mark }: Pick<Typist, "grid" | "mark">): Sheet & GridOrder {
  const { rows, coming, columns, sid, shown } = grid;
  const ids = [...rows, SUMS];
  const areRowsLoading = coming !== undefined;
  const isToCome = (row: number) => ids[row - 1]?.startsWith(UNKNOWN) === true;
  return {
    rowCount: ids.length,
    columnCount: columns.length,
    rowsInView: 2,
    columnIds: columns,
    rowIdAt: (row) => (isToCome(row) ? "" : ids[row - 1]),
    findRow: (id) => ids.indexOf(id) + 1 || undefined,
    areRowsLoading,
    isRowLoading: (row) => areRowsLoading || isToCome(row),
    cellAt({ row, column }) {
      const [key = SUMS, colId] = [ids[row - 1], columns[column]];
      const isKnown = !isToCome(row) && (!areRowsLoading || mark.row.id === key);
      const isForFigure = colId && key !== SUMS && isKnown && colId + key !== "B2";
      return isForFigure
        ? ({ place: { line: { key }, def: { colId } }, sid, shown } as FigureCell)
        : undefined;
    },
  };
}

const nameOf = ({ sid, place: { line, def } }: FigureCell) => sid + def.colId + line.key;

/** Describes what would be wrong if the figure ended now. */
export const judgeNow = (typist: Typist) => judge(endEntry(typist.figures), typist);

function judge({ saved, lost }: Step, { meant }: Typist): string | undefined {
  if (!meant) return undefined;
  const { cell, typed, opened } = meant;
  if (!saved && !lost && typed === opened) return undefined;
  if (lost && !lost.cell && cell) return "the figure belongs to no cell";
  const fault = compareDigits(typed, saved ? String(saved.value) : (lost?.text ?? ""));
  if (fault || !saved) return fault;
  return nameOf(saved.cell) === cell ? undefined : "the figure was saved in another cell";
}

function compareDigits(typed: string, text: string): string | undefined {
  for (const digit of "123456789") {
    if (typed.includes(digit) && !text.includes(digit)) return "a digit is missing";
    if (!typed.includes(digit) && text.includes(digit)) return "two figures became one";
  }
  return undefined;
}

/** Applies the result of an event. Returns a fault if a figure was not saved as the user means it. */
function take(typist: Typist, { draft, isUnderWay, passed, ...ended }: Step): Next {
  const { draft: before } = typist.figures;
  const isOver = before && (!draft || draft.cell !== before.cell);
  const fault = isOver && judge({ isUnderWay, ...ended }, typist);
  if (fault) return fault;
  const caret = before && !isOver ? typist.caret : (draft?.text.length ?? 0);
  return { ...typist, figures: { draft, isUnderWay, passed }, caret };
}

const also = (next: Next, more: Partial<Typist>): Next =>
  typeof next === "object" ? { ...next, ...more } : next;

/** Marks a cell. `by` is `markAt` for the mouse, and `moveMark` for a key. */
function lead(typist: Typist, to: Place, by = markAt) {
  const { grid, mark } = typist;
  const [column, row] = typist.marked;
  const sheet = sheetOf(typist);
  const from = locateMark(mark, sheet);
  const isPointed = by === markAt;
  const isSame = to.row === from.row && !(isPointed && row?.startsWith(UNKNOWN));
  const other = sheet.areRowsLoading && !isPointed ? UNKNOWN : grid.rows[to.row - 1];
  const marked: Typist["marked"] = [
    to.column === from.column ? column : grid.columns[to.column],
    isSame ? row : other,
  ];
  return { mark: by(to, sheet, mark), marked };
}

/** Returns the marked cell, if it accepts figures. */
function findCell(typist: Typist): FigureCell | undefined {
  const { grid, marked } = typist;
  const [column = "", row = ""] = marked;
  const place = { row: grid.rows.indexOf(row) + 1, column: grid.columns.indexOf(column) };
  return sheetOf(typist).cellAt(place);
}

/** Returns what the user means to enter after the next key. */
function think(typist: Typist, key: string, isOpen: boolean): Meant | undefined {
  const { meant } = typist;
  if (!meant) return isOpen || /^.$/.test(key) ? begin(key, findOpen(typist)) : undefined;
  // An invalid text stays in the field, as if the user had just typed it.
  if (key === "Enter" && isOpen) return { ...meant, isCorrected: false };
  if (/^[\d-]$/.test(key)) return { ...meant, typed: meant.typed + key };
  if (key === "Backspace") return meant;
  if (!meant.cell) return undefined;
  // In an empty field, the caret can't be moved back.
  if (key === "ArrowLeft") return meant.typed === "" ? meant : { ...meant, isCorrected: true };
  return /^(k|F2)$/.test(key) || (key === "ArrowRight" && meant.isCorrected) ? meant : undefined;
}

/** Returns the marked cell, unless the user has already finished it. */
function findOpen(typist: Typist): FigureCell | undefined {
  const cell = findCell(typist);
  return cell && typist.done.includes(nameOf(cell)) ? undefined : cell;
}

function begin(key: string, marked: FigureCell | undefined): Meant | undefined {
  const cell = marked && nameOf(marked);
  // A figure can't begin with a minus sign. So this text belongs to no cell.
  if (/^[\d-]$/.test(key)) return { cell: key === "-" ? undefined : cell, typed: key };
  if (!marked) return undefined;
  if (key === "Backspace") return { cell, typed: "" };
  const opened = String(marked.shown);
  return /^(Enter|F2)$/.test(key) ? { cell, typed: opened, opened, isCorrected: true } : undefined;
}

/** Simulates what a browser does with a key in a field. Returns the text and the position of the caret. */
function edit({ text, selection }: Draft, caret: number, key: string): readonly [string, number] {
  const isAll = selection === "all" && text !== "";
  const [from, to] = isAll ? [0, text.length] : [caret, caret];
  if (key === "ArrowLeft") return [text, isAll ? from : Math.max(0, caret - 1)];
  if (key === "ArrowRight") return [text, isAll ? to : Math.min(text.length, caret + 1)];
  if (key.length === 1) return [text.slice(0, from) + key + text.slice(to), from + 1];
  if (key !== "Backspace") return [text, caret];
  const start = isAll ? from : Math.max(0, from - 1);
  return [text.slice(0, start) + text.slice(to), start];
}

/** Passes a key to the field. The key may also delete what was selected, or the digit before the caret. */
function writeIn(typist: Next, draft: Draft, key: string): Next {
  if (typeof typist !== "object") return typist;
  const { figures, meant } = typist;
  const [text, caret] = edit(draft, typist.caret, key);
  const typed = [...(meant?.typed ?? "")].filter((sign) => text.includes(sign)).join("");
  const next = text === draft.text ? typist : take(typist, changeText(figures, text));
  return also(next, { caret, meant: meant && { ...meant, typed } });
}

export function type(typist: Typist, key: FigureKey): Next {
  const { isFor, led, ...step } = pressKey(typist, key);
  if (led && isNowhere(led, key)) return "the key leads to no cell";
  const isBack = led && (key.shiftKey || /Up|Left/.test(key.key));
  // If these keys open nothing, the user looks at the screen, and knows which figures are there.
  const isRefused = /^(Enter|F2)$/.test(key.key) && !typist.figures.draft && !step.draft;
  const isMeantAnew = isBack || isRefused || !step.isUnderWay;
  const isGivenUp = key.key === "Escape";
  const taken = take(isGivenUp ? { ...typist, meant: undefined } : typist, step);
  if (typeof taken !== "object") return taken;
  const next = {
    ...taken,
    meant: think(typist, key.key, step.draft !== undefined),
    ...(led && { ...lead(typist, led, moveMark), done: passFrom(typist) }),
    ...(isMeantAnew && { done: [] }),
  };
  if (key.key === "Tab" && !step.isUnderWay) return undefined;
  const { draft } = typist.figures;
  return draft && isFor === "field" ? writeIn(next, draft, key.key) : next;
}

function passFrom(typist: Typist): readonly string[] {
  const cell = findCell(typist);
  return cell ? [...new Set([...typist.done, nameOf(cell)])].sort() : typist.done;
}

function pressKey(typist: Typist, key: FigureKey) {
  const { mark, figures, caret } = typist;
  const { draft } = figures;
  const sheet = sheetOf(typist);
  const from = locateMark(mark, sheet);
  const isAtEnd = draft?.selection === "all" || caret === draft?.text.length;
  const { at, ...step } = applyKey({ ...figures, at: from }, key, sheet, isAtEnd);
  const isRead = !step.isUnderWay && !figures.isUnderWay;
  const led = isRead ? moveByKeyWithinGrid(from, key, sheet) : at;
  const isLed = led && (led.row !== from.row || led.column !== from.column);
  return { ...step, led: isLed ? led : undefined };
}

/** Whether the position is between two cells, in the direction of the key. */
const isNowhere = ({ row, column }: Place, { key }: FigureKey) =>
  !Number.isInteger(/Left|Right/.test(key) ? column : row);

/** Returns a digit that the figure doesn't contain yet. */
export const nextDigit = ({ meant }: Typist) =>
  [..."123456789"].find((digit) => !meant?.typed.includes(digit)) ?? "";

export function paste(typist: Typist): Next {
  const { figures, meant } = typist;
  const digit = nextDigit(typist);
  if (!figures.draft?.cell || !meant) return typist;
  const pasted = { ...typist, meant: { ...meant, typed: meant.typed + digit } };
  return writeIn(pasted, figures.draft, digit);
}

export const pressElsewhere = (typist: Typist): Next =>
  also(take(typist, endEntry(typist.figures)), { meant: undefined, done: [] });

export const click = (typist: Typist, at: Place, by = markAt): Next =>
  also(pressElsewhere(typist), lead(typist, at, by));

/** Other rows may be loading behind the mask, so it is unknown which row was clicked. */
export const clickThroughMask = (typist: Typist, at: Place): Next => click(typist, at, moveMark);

export function doubleClick(typist: Typist, at: Place): Next {
  const led = lead(typist, at);
  const step = openFigure({ ...typist.figures, at }, sheetOf({ ...typist, ...led }));
  if (!step) return click(typist, at);
  const next = also(take(typist, step), { meant: undefined, done: [], ...led });
  return typeof next === "object" ? { ...next, meant: begin("Enter", findCell(next)) } : next;
}

export function closeKeyboard(typist: Typist): Next {
  const step = finishFigure(typist.figures);
  return also(take(typist, step), { meant: step.draft && typist.meant });
}

/** The server, the page or another user has changed the grid. All rows have then loaded. */
export function answer(typist: Typist, change: (grid: Grid) => Partial<Grid>): Next {
  const { grid: before, figures, marked } = typist;
  const known = { ...before, rows: before.rows.map((row) => row.replace(UNKNOWN, "")) };
  const grid = { ...known, ...change(known) };
  const { rows, columns } = grid;
  const sheet = sheetOf({ ...typist, grid });
  const mark = updateMark(typist.mark, sheet);
  const [column, row] = marked;
  // If the marked row was still loading, the user knows only now which one it is.
  const seen =
    row?.startsWith(UNKNOWN) && !grid.coming ? rows[locateMark(mark, sheet).row - 1] : row;
  const next: Typist = { ...typist, grid, mark, marked: [column, seen] };
  const { line, def } = figures.draft?.cell?.place ?? {};
  const isThere = !line || !def || (rows.includes(line.key) && columns.includes(def.colId));
  const isResting = !grid.coming && !rows.some((each) => each.startsWith(UNKNOWN));
  if (isThere || !isResting) return next;
  return also(take(next, dropCell(figures)), { meant: { cell: undefined, typed: "" } });
}

/** Clicks a header or the paging toolbar, to request other rows. */
export function askFor(typist: Typist, change: (grid: Grid) => Partial<Grid>): Next {
  const next = click(typist, { row: 0, column: 0 });
  return typeof next === "object" ? answer(next, change) : next;
}
