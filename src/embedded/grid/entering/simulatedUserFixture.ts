import { type CellPosition, moveByKeyWithinGrid } from "../../../shared/grid-cells/moveByKey.ts";
import {
  FIRST_CELL,
  type GridOrder,
  locateTrackedCell,
  syncTrackedCell,
  type TrackedCell,
  trackCell,
  trackCellAfterKey,
} from "../../../shared/grid-cells/TrackedCell.ts";
import {
  applyKey,
  changeText,
  type Draft,
  detachDraftFromCell,
  type EntryResult,
  type EntryState,
  endEntry,
  type FigureCell,
  type FigureGrid,
  finishFigure,
  openFigure,
} from "./figureEntryRules.ts";
import type { PressedKey } from "./figureKeys.ts";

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
interface IntendedFigure {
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
export interface SimulatedUser {
  readonly grid: Grid;
  readonly mark: TrackedCell;
  readonly figures: EntryState;
  readonly caret: number;
  /** The column and row that the user has reached with a key or the mouse. */
  readonly marked: readonly [column: string | undefined, row: string | undefined];
  readonly meant?: IntendedFigure | undefined;
  /** The cells that the user has left by going forward, since they last went back. */
  readonly done: readonly string[];
}

/** The next state, or the description of a fault. Undefined if the focus has left the grid. */
export type Next = SimulatedUser | string | undefined;

const SUMS = "sums";
/** The start of the id of a row that is still loading. */
const UNKNOWN = "?";

export function startAt(grid: Grid, place: CellPosition): SimulatedUser {
  const marked = [grid.columns[0], grid.rows[0]] as const;
  const start = {
    grid,
    mark: FIRST_CELL,
    marked,
    figures: { isActive: false },
    caret: 0,
    done: [],
  };
  return { ...start, ...lead(start, place) };
}

/** The cell B2 and the totals don't accept figures. */
function sheetOf({ grid, mark }: Pick<SimulatedUser, "grid" | "mark">): FigureGrid & GridOrder {
  const { rows, coming, columns, sid, shown: previousContent } = grid;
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
        ? ({ gridCell: { line: { key }, def: { colId } }, sid, previousContent } as FigureCell)
        : undefined;
    },
  };
}

const nameOf = ({ sid, gridCell: { line, def } }: FigureCell) => sid + def.colId + line.key;

/** Describes what would be wrong if the figure ended now. */
export const judgeNow = (user: SimulatedUser) => judge(endEntry(user.figures), user);

function judge({ toSave, unsaved }: EntryResult, { meant }: SimulatedUser): string | undefined {
  if (!meant) return undefined;
  const { cell, typed, opened } = meant;
  if (!toSave && !unsaved && typed === opened) return undefined;
  if (unsaved && !unsaved.cell && cell) return "the figure belongs to no cell";
  const fault = compareDigits(typed, toSave ? String(toSave.value) : (unsaved?.text ?? ""));
  if (fault || !toSave) return fault;
  return nameOf(toSave.cell) === cell ? undefined : "the figure was saved in another cell";
}

function compareDigits(typed: string, text: string): string | undefined {
  for (const digit of "123456789") {
    if (typed.includes(digit) && !text.includes(digit)) return "a digit is missing";
    if (!typed.includes(digit) && text.includes(digit)) return "two figures became one";
  }
  return undefined;
}

/** Applies the result of an event. Returns a fault if a figure was not saved as the user means it. */
function take(user: SimulatedUser, { draft, isActive, passedCells, ...ended }: EntryResult): Next {
  const { draft: before } = user.figures;
  const isOver = before && (!draft || draft.cell !== before.cell);
  const fault = isOver && judge({ isActive, ...ended }, user);
  if (fault) return fault;
  const caret = before && !isOver ? user.caret : (draft?.text.length ?? 0);
  return { ...user, figures: { draft, isActive, passedCells }, caret };
}

const also = (next: Next, more: Partial<SimulatedUser>): Next =>
  typeof next === "object" ? { ...next, ...more } : next;

/** Marks a cell. `by` is `trackCell` for the mouse, and `moveByFigureKey` for a key. */
function lead(user: SimulatedUser, to: CellPosition, by = trackCell) {
  const { grid, mark } = user;
  const [column, row] = user.marked;
  const sheet = sheetOf(user);
  const from = locateTrackedCell(mark, sheet);
  const isPointed = by === trackCell;
  const isSame = to.row === from.row && !(isPointed && row?.startsWith(UNKNOWN));
  const other = sheet.areRowsLoading && !isPointed ? UNKNOWN : grid.rows[to.row - 1];
  const marked: SimulatedUser["marked"] = [
    to.column === from.column ? column : grid.columns[to.column],
    isSame ? row : other,
  ];
  return { mark: by(to, sheet, mark), marked };
}

/** Returns the marked cell, if it accepts figures. */
function findCell(user: SimulatedUser): FigureCell | undefined {
  const { grid, marked } = user;
  const [column = "", row = ""] = marked;
  const place = { row: grid.rows.indexOf(row) + 1, column: grid.columns.indexOf(column) };
  return sheetOf(user).cellAt(place);
}

/** Returns what the user means to enter after the next key. */
function think(user: SimulatedUser, key: string, isOpen: boolean): IntendedFigure | undefined {
  const { meant } = user;
  if (!meant) return isOpen || /^.$/.test(key) ? begin(key, findOpen(user)) : undefined;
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
function findOpen(user: SimulatedUser): FigureCell | undefined {
  const cell = findCell(user);
  return cell && user.done.includes(nameOf(cell)) ? undefined : cell;
}

function begin(key: string, marked: FigureCell | undefined): IntendedFigure | undefined {
  const cell = marked && nameOf(marked);
  // A figure can't begin with a minus sign. So this text belongs to no cell.
  if (/^[\d-]$/.test(key)) return { cell: key === "-" ? undefined : cell, typed: key };
  if (!marked) return undefined;
  if (key === "Backspace") return { cell, typed: "" };
  const opened = String(marked.previousContent);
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
function writeIn(user: Next, draft: Draft, key: string): Next {
  if (typeof user !== "object") return user;
  const { figures, meant } = user;
  const [text, caret] = edit(draft, user.caret, key);
  const typed = [...(meant?.typed ?? "")].filter((character) => text.includes(character)).join("");
  const next = text === draft.text ? user : take(user, changeText(figures, text));
  return also(next, { caret, meant: meant && { ...meant, typed } });
}

export function type(user: SimulatedUser, key: PressedKey): Next {
  const { nextHandler, led, ...step } = pressKey(user, key);
  if (led && isNowhere(led, key)) return "the key leads to no cell";
  const isBack = led && (key.shiftKey || /Up|Left/.test(key.key));
  // If these keys open nothing, the user looks at the screen, and knows which figures are there.
  const isRefused = /^(Enter|F2)$/.test(key.key) && !user.figures.draft && !step.draft;
  const isMeantAnew = isBack || isRefused || !step.isActive;
  const isGivenUp = key.key === "Escape";
  const taken = take(isGivenUp ? { ...user, meant: undefined } : user, step);
  if (typeof taken !== "object") return taken;
  const next = {
    ...taken,
    meant: think(user, key.key, step.draft !== undefined),
    ...(led && { ...lead(user, led, trackCellAfterKey), done: passFrom(user) }),
    ...(isMeantAnew && { done: [] }),
  };
  if (key.key === "Tab" && !step.isActive) return undefined;
  const { draft } = user.figures;
  return draft && nextHandler === "field" ? writeIn(next, draft, key.key) : next;
}

function passFrom(user: SimulatedUser): readonly string[] {
  const cell = findCell(user);
  return cell ? [...new Set([...user.done, nameOf(cell)])].sort() : user.done;
}

function pressKey(user: SimulatedUser, key: PressedKey) {
  const { mark, figures, caret } = user;
  const { draft } = figures;
  const sheet = sheetOf(user);
  const from = locateTrackedCell(mark, sheet);
  const isAtEnd = draft?.selection === "all" || caret === draft?.text.length;
  const { position, ...step } = applyKey({ ...figures, position: from }, key, sheet, isAtEnd);
  const isRead = !step.isActive && !figures.isActive;
  const led = isRead ? moveByKeyWithinGrid(from, key, sheet) : position;
  const isLed = led && (led.row !== from.row || led.column !== from.column);
  return { ...step, led: isLed ? led : undefined };
}

/** Whether the position is between two cells, in the direction of the key. */
const isNowhere = ({ row, column }: CellPosition, { key }: PressedKey) =>
  !Number.isInteger(/Left|Right/.test(key) ? column : row);

/** Returns a digit that the figure doesn't contain yet. */
export const nextDigit = ({ meant }: SimulatedUser) =>
  [..."123456789"].find((digit) => !meant?.typed.includes(digit)) ?? "";

export function paste(user: SimulatedUser): Next {
  const { figures, meant } = user;
  const digit = nextDigit(user);
  if (!figures.draft?.cell || !meant) return user;
  const pasted = { ...user, meant: { ...meant, typed: meant.typed + digit } };
  return writeIn(pasted, figures.draft, digit);
}

export const pressElsewhere = (user: SimulatedUser): Next =>
  also(take(user, endEntry(user.figures)), { meant: undefined, done: [] });

export const click = (user: SimulatedUser, at: CellPosition, by = trackCell): Next =>
  also(pressElsewhere(user), lead(user, at, by));

/** Other rows may be loading behind the mask, so it is unknown which row was clicked. */
export const clickThroughMask = (user: SimulatedUser, at: CellPosition): Next =>
  click(user, at, trackCellAfterKey);

export function doubleClick(user: SimulatedUser, position: CellPosition): Next {
  const led = lead(user, position);
  const step = openFigure({ ...user.figures, position }, sheetOf({ ...user, ...led }));
  if (!step) return click(user, position);
  const next = also(take(user, step), { meant: undefined, done: [], ...led });
  return typeof next === "object" ? { ...next, meant: begin("Enter", findCell(next)) } : next;
}

export function closeKeyboard(user: SimulatedUser): Next {
  const step = finishFigure(user.figures);
  return also(take(user, step), { meant: step.draft && user.meant });
}

/** The server, the page or another user has changed the grid. All rows have then loaded. */
export function answer(user: SimulatedUser, change: (grid: Grid) => Partial<Grid>): Next {
  const { grid: before, figures, marked } = user;
  const known = { ...before, rows: before.rows.map((row) => row.replace(UNKNOWN, "")) };
  const grid = { ...known, ...change(known) };
  const { rows, columns } = grid;
  const sheet = sheetOf({ ...user, grid });
  const mark = syncTrackedCell(user.mark, sheet);
  const [column, row] = marked;
  // If the marked row was still loading, the user knows only now which one it is.
  const seen =
    row?.startsWith(UNKNOWN) && !grid.coming ? rows[locateTrackedCell(mark, sheet).row - 1] : row;
  const next: SimulatedUser = { ...user, grid, mark, marked: [column, seen] };
  const { line, def } = figures.draft?.cell?.gridCell ?? {};
  const isThere = !line || !def || (rows.includes(line.key) && columns.includes(def.colId));
  const isResting = !grid.coming && !rows.some((each) => each.startsWith(UNKNOWN));
  if (isThere || !isResting) return next;
  return also(take(next, detachDraftFromCell(figures)), { meant: { cell: undefined, typed: "" } });
}

/** Clicks a header or the paging toolbar, to request other rows. */
export function askFor(user: SimulatedUser, change: (grid: Grid) => Partial<Grid>): Next {
  const next = click(user, { row: 0, column: 0 });
  return typeof next === "object" ? answer(next, change) : next;
}
