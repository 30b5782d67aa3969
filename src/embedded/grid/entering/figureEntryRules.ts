import {
  type CellPosition,
  clampPosition,
  type GridSize,
  moveByKey,
} from "../../../shared/grid-cells/moveByKey.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridCell.ts";
import { keyEffectsOf, type PressedKey } from "./figureKeys.ts";
import {
  canBeInFigure,
  type EditStart,
  isValidFigureText,
  parseChangedFigure,
  startEdit,
} from "./numericEdit.ts";

/*
 * The rules for entering figures in a grid. Start reading here.
 *
 * Users type long lists of figures from paper, without looking at the screen. Therefore:
 * - Each digit belongs to the marked cell, or to no cell. If an answer moves the row or column of the marked
 *   cell, the mark moves with it. Usually, rows stay in their places until the user has finished
 *   (`ServerRowStore.updateRowsKeepingOrder`).
 * - Each figure is saved, or a message says that it was not saved. Only the user can cancel a figure.
 * - A new figure never replaces one that the user has just entered, unless the user has gone back to its
 *   cell, or has stayed there with Enter.
 *
 * These files handle a key, one after the other:
 * - `KeyboardCapture.ts` decides whether the key is for the grid.
 * - `FigureEntry.ts` stores the state, and calls `applyKey` below.
 * - `figureKeys.ts` defines what each key does.
 * - `SentFigures.ts` sends a completed figure to the server.
 *
 * This file also has a function for each other event that can affect a figure, such as a click.
 * `figureEntryRules.test.ts` tries the events in all orders.
 */

/** A cell in which the user enters a figure. */
export interface FigureCell {
  readonly gridCell: GridCell;
  /**
   * The handle of the cell's dashboard. The user may open another dashboard before the figure is complete.
   */
  readonly sid: string | undefined;
  /** The text or number in the cell before the user began to type. */
  readonly previousContent: unknown;
}

/** The figure that the user is typing. */
export interface Draft extends EditStart {
  /**
   * The cell for the figure. Undefined if the user is typing where no figure can be entered. The text is then
   * not saved.
   */
  readonly cell?: FigureCell;
  /**
   * Whether the user is typing a new figure, and has not moved the caret back. The right arrow key then leads
   * to the next cell.
   */
  readonly isAppendOnly?: boolean;
  /** Whether the user has tried to save the text, but it is not a valid figure. */
  readonly isInvalid?: boolean;
}

export interface EntryState {
  readonly draft?: Draft | undefined;
  /** Whether the user is entering figures, and not only reading the grid. */
  readonly isActive: boolean;
  /**
   * The ids of the cells that the user has left with keys such as Tab, without going back since. If the keys
   * lead to such a cell again, its row has moved, and a new figure must not replace the one in it.
   */
  readonly passedCells?: readonly string[] | undefined;
}

/**
 * What happens to a figure when the user has finished it. If they have changed nothing, both fields are
 * missing.
 */
interface DraftResult {
  readonly toSave?: { readonly cell: FigureCell; readonly value: number };
  /** The text can't be saved. The caller must tell the user. */
  readonly unsaved?: Draft;
}

/**
 * The state after an event, such as a key or a click. If the event has ended a figure, also what happens to
 * this figure.
 */
export interface EntryResult extends EntryState, DraftResult {}

export interface KeyResult extends EntryResult {
  /**
   * The position of the marked cell. It can be one step after the last row or column, where there is no cell.
   */
  readonly position: CellPosition;
  /** Which part must also handle the key: the input field over the cell, the grid, or the host page. */
  readonly nextHandler: "field" | "grid" | "page" | "nobody";
}

/** The size of a grid, and the cells in which figures can be entered. */
export interface FigureGrid extends GridSize {
  /** Returns undefined if no figure can be entered in the cell. */
  cellAt(place: CellPosition): FigureCell | undefined;
  /**
   * Whether the row is still loading. Until then, it is unknown in which of its cells the user can enter
   * figures.
   */
  isRowLoading(row: number): boolean;
}

interface StateWithPosition extends EntryState {
  readonly position: CellPosition;
}

export function applyKey(
  state: StateWithPosition,
  key: PressedKey,
  grid: FigureGrid,
  isCaretAtEnd = true,
): KeyResult {
  const { position, draft, isActive, passedCells = [] } = state;
  // After the user has moved the caret back, the right arrow key moves it forward, and doesn't leave the
  // cell.
  const isAppendOnly = draft?.isAppendOnly === true && isCaretAtEnd;
  const meaning = keyEffectsOf(key, isAppendOnly)[draft?.cell ? "within" : "between"];
  const canBegin = !draft && (meaning === "writes" || meaning === "opens");
  const begun = canBegin ? beginFigure(state, key.key, grid) : undefined;
  if (begun) return begun;
  if (!isActive) return { ...state, nextHandler: "page" };
  const ended: KeyResult = {
    position,
    isActive,
    passedCells,
    ...endDraft(draft),
    nextHandler: "nobody",
  };
  switch (meaning) {
    case "writes":
      return draft ? continueDraft(state, { ...draft, isAppendOnly }, key.key) : ended;
    case "ends":
      // Keep an invalid text and select it, so that the user can correct it, or replace it with the next
      // figure.
      return ended.unsaved ? selectInvalidText(state, ended.unsaved) : ended;
    case "leads":
      return addPassedCell(state, moveByFigureKey(state, ended, key, grid), key, grid);
    case "opens":
      return draft ? ended : { ...ended, passedCells: [], nextHandler: "grid" };
    case "leaves":
      return { ...ended, isActive: false, passedCells: [], nextHandler: "page" };
    case "gives up":
      return { position, isActive, nextHandler: "nobody" };
    case "nothing":
      return { ...state, nextHandler: "nobody" };
    case "passes":
      return { ...state, nextHandler: "page" };
  }
}

/**
 * Call after a double click. Opens the figure in the marked cell for editing. Returns undefined if the user
 * can't enter a figure there.
 */
export function openFigure(
  { position, draft: before }: StateWithPosition,
  grid: FigureGrid,
): EntryResult | undefined {
  const draft = startDraft(position, grid);
  return draft && { draft, isActive: true, ...endDraft(before) };
}

/**
 * Call when the text in the input field has changed, because the user has typed, pasted or undone something.
 */
export function changeText({ draft, ...state }: EntryState, text: string): EntryResult {
  return { ...state, draft: draft && { ...draft, text, selection: "end", isInvalid: false } };
}

/**
 * Saves the figure, but the user may continue with the next one. If the text is invalid, it stays in the
 * field. Call for example when the user closes the on-screen keyboard.
 */
export function finishFigure({ draft, ...state }: EntryState): EntryResult {
  const ended = endDraft(draft);
  return ended.unsaved ? { ...state, draft } : { ...state, ...ended };
}

/**
 * Saves the figure, and ends the entry of figures. Call when the user does something else, such as a click
 * outside of the grid.
 */
export function endEntry({ draft }: EntryState): EntryResult {
  return { isActive: false, ...endDraft(draft) };
}

/**
 * Call when the row or column of the figure no longer exists. Further digits then belong to no cell, so that
 * they can't end up in another one.
 */
export function detachDraftFromCell({ draft, ...state }: EntryState): EntryResult {
  const { toSave, unsaved } = endDraft(draft);
  const emptyDraft: Draft = { text: "", selection: "end" };
  // Tell the user that the text was not saved, unless they have only opened the figure and changed nothing.
  return { ...state, draft: emptyDraft, ...(draft && (toSave || unsaved) && { unsaved: draft }) };
}

function startDraft(position: CellPosition, grid: FigureGrid, key?: string): Draft | undefined {
  const cell = grid.cellAt(position);
  const start = cell && startEdit(cell.previousContent, getDecimalSeparator(), key);
  return start && { ...start, cell, isAppendOnly: start.isReplacement === true };
}

/**
 * Begins a figure in the marked cell. If the user can't enter figures there, the text belongs to no cell, and
 * will not be saved.
 */
function beginFigure(
  state: StateWithPosition,
  key: string,
  grid: FigureGrid,
): KeyResult | undefined {
  const { position, isActive, passedCells = [] } = state;
  const draft = startDraft(position, grid, key);
  const isPassed = draft?.cell && passedCells.includes(cellKeyOf(draft.cell));
  if (draft && !isPassed) return { ...state, draft, isActive: true, nextHandler: "nobody" };
  if (!canBeInFigure(key)) return undefined;
  // If the user was only reading the grid until now, the key may also be a shortcut of the host page.
  const nextHandler = isActive ? "nobody" : "page";
  return { ...state, draft: { text: key, selection: "end" }, isActive: true, nextHandler };
}

const cellKeyOf = ({ sid, gridCell: { line, def } }: FigureCell) =>
  `${sid} ${def.colId} ${line.key}`;

function continueDraft(state: StateWithPosition, draft: Draft, key: string): KeyResult {
  if (draft.cell) return { ...state, draft: { ...draft, selection: "end" }, nextHandler: "field" };
  const text = key.length === 1 ? draft.text + key : draft.text;
  return { ...state, draft: { ...draft, text }, nextHandler: "nobody" };
}

/** Selects the whole text, so that the next digit replaces it. */
function selectInvalidText(state: StateWithPosition, invalid: Draft): KeyResult {
  const replacement = { isReplacement: true, isAppendOnly: true };
  const draft: Draft = { ...invalid, ...replacement, selection: "all", isInvalid: true };
  return { ...state, draft, nextHandler: "nobody" };
}

function endDraft(draft: Draft | undefined): DraftResult {
  const { cell, text = "", isReplacement } = draft ?? {};
  if (!cell || !isValidFigureText(text, cell.previousContent, getDecimalSeparator())) {
    // A text without any digit is not a figure, so there is nothing to save or to report.
    return draft && /\p{Nd}/u.test(text) ? { unsaved: draft } : {};
  }
  const value = parseChangedFigure(
    text,
    cell.previousContent,
    getDecimalSeparator(),
    isReplacement,
  );
  return value === undefined ? {} : { toSave: { cell, value } };
}

const isSamePosition = (one: CellPosition, other: CellPosition) =>
  one.row === other.row && one.column === other.column;

function isBeyondGrid(
  { row, column }: CellPosition,
  { rowCount, columnCount }: FigureGrid,
): boolean {
  return row > rowCount || column >= columnCount;
}

function moveByFigureKey(
  { position, draft }: StateWithPosition,
  ended: KeyResult,
  key: PressedKey,
  grid: FigureGrid,
): KeyResult {
  const { rowCount, columnCount, rowsInView } = grid;
  const last = { row: rowCount, column: columnCount - 1 };
  if (key.key === "Tab") {
    const next = findNextCell(position, key.shiftKey ? -1 : 1, grid);
    // After the last cell, Tab moves the focus out of the grid. But if the user was typing a figure there,
    // they may type another one, which must not end up in a field outside of the grid. So keep the focus this
    // time.
    if (!isSamePosition(next, position) || draft) return { ...ended, position: next };
    return {
      position: clampPosition(position, last),
      isActive: false,
      passedCells: [],
      nextHandler: "page",
    };
  }
  // A single press can lead one step out of the grid, but a held arrow key stops at the last cell. Page Down
  // also stops there, unless it is pressed in the last row.
  const stops = key.repeat || (key.key === "PageDown" && position.row < rowCount);
  const extraSteps = stops && !isBeyondGrid(position, grid) ? 0 : 1;
  const next = moveByKey(position, key, rowsInView) ?? position;
  return {
    ...ended,
    position: clampPosition(next, { row: last.row + extraSteps, column: last.column + extraSteps }),
  };
}

/**
 * Adds the cell that the user has just left to `passedCells`. If the user has gone back, clears the list
 * instead, because they may want to replace earlier figures.
 */
function addPassedCell(
  { position, passedCells = [] }: StateWithPosition,
  result: KeyResult,
  key: PressedKey,
  grid: FigureGrid,
): KeyResult {
  if (!result.isActive || isSamePosition(result.position, position)) return result;
  if (key.shiftKey || /Up|Left/.test(key.key)) return { ...result, passedCells: [] };
  const left = grid.cellAt(position);
  return left ? { ...result, passedCells: [...passedCells, cellKeyOf(left)] } : result;
}

/**
 * Returns the position of the next or previous cell for figures, row by row. If there is none, returns a
 * position in the header row or below the last row.
 */
function findNextCell({ row, column }: CellPosition, step: 1 | -1, grid: FigureGrid): CellPosition {
  const { rowCount, columnCount } = grid;
  const count = rowCount * columnCount;
  // A position such as row 4.5 means that the marked row was removed between rows 4 and 5. Continue with the
  // first cell of row 5. After the last column, also continue with the next row.
  const isBetween = row % 1 > 0 || column === columnCount;
  const index = isBetween ? Math.floor(row) * columnCount - 0.5 : (row - 1) * columnCount + column;
  const from = Math.max(-1, Math.min(index, count));
  let next = step > 0 ? Math.floor(from) + 1 : Math.ceil(from) - 1;
  for (; next >= 0 && next < count; next += step) {
    const place = { row: 1 + Math.floor(next / columnCount), column: next % columnCount };
    // Don't skip a row that is still loading, because the user's next figure may belong to it.
    const isNextCell = grid.isRowLoading(place.row) ? place.column === column : grid.cellAt(place);
    if (isNextCell) return place;
  }
  return { row: step > 0 ? rowCount + 1 : 0, column };
}
