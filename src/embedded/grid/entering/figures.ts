import {
  clampPlace,
  type GridSize,
  moveByKey,
  type Place,
} from "../../../shared/grid-cells/moveByKey.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridActions.ts";
import { type FigureKey, meaningOf } from "./figureKeys.ts";
import {
  type EditStart,
  isFigureKey,
  isUnambiguous,
  parseChangedFigure,
  startEdit,
} from "./numericEdit.ts";

/*
 * The rules for entering figures in a grid. Start reading here.
 *
 * Users type long lists of figures from paper, without looking at the screen. Therefore:
 * - Each digit belongs to the marked cell, or to no cell. If an answer moves the row or column of the marked
 *   cell, the mark moves with it. Usually, rows stay in their places until the user has finished
 *   (`ServerRowStore.updateInPlace`).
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
  readonly place: GridCell;
  /**
   * The handle of the cell's dashboard. The user may open another dashboard before the figure is complete.
   */
  readonly sid: string | undefined;
  /** The text or number in the cell before the user began to type. */
  readonly shown: unknown;
}

/** The figure that the user is typing. */
export interface Draft extends EditStart {
  /** Undefined if no figure can be entered where the user is typing. The text will not be saved. */
  readonly cell?: FigureCell;
  /**
   * Whether the user has typed a new figure, and never moved the caret. The right arrow key then leads to the
   * next cell.
   */
  readonly isStraight?: boolean;
  /** Whether the user has tried to save the text, but it is not a valid figure. */
  readonly isUnclear?: boolean;
}

export interface EntryState {
  readonly draft?: Draft | undefined;
  /** Whether the user is entering figures, and not only reading the grid. */
  readonly isUnderWay: boolean;
  /**
   * The ids of the cells that the user has left with keys such as Tab, without going back since. If such a
   * cell is marked again, its row has moved. A new figure must not replace the one in this cell.
   */
  readonly passed?: readonly string[] | undefined;
}

/** What happens to the figure when the user has finished it. Without changes, both fields are missing. */
interface DraftEnd {
  readonly saved?: { readonly cell: FigureCell; readonly value: number };
  /** A text that can't be saved. A message must tell the user. */
  readonly lost?: Draft;
}

/** The state after an event, and what happens to the figure that the event has ended. */
export interface Step extends EntryState, DraftEnd {}

export interface KeyStep extends Step {
  /**
   * The position of the marked cell. It can be one step after the last row or column, where there is no cell.
   */
  readonly at: Place;
  /** Which part must also handle the key: the input field over the cell, the grid, or the host page. */
  readonly isFor: "field" | "grid" | "page" | "nobody";
}

/** The size of a grid, and the cells in which figures can be entered. */
export interface Sheet extends GridSize {
  /** Returns undefined if no figure can be entered in the cell. */
  cellAt(place: Place): FigureCell | undefined;
  /** While a row is loading, it is unknown in which of its cells figures can be entered. */
  isRowLoading(row: number): boolean;
}

/** The state, and the position of the marked cell. */
interface Marked extends EntryState {
  readonly at: Place;
}

export function applyKey(
  figures: Marked,
  key: FigureKey,
  sheet: Sheet,
  isCaretAtEnd = true,
): KeyStep {
  const { at, draft, isUnderWay, passed = [] } = figures;
  // After the user has moved the caret back, the right arrow key moves it forward, and doesn't leave the
  // cell.
  const isStraight = draft?.isStraight === true && isCaretAtEnd;
  const meaning = meaningOf(key, isStraight)[draft?.cell ? "within" : "between"];
  const canBegin = !draft && (meaning === "writes" || meaning === "opens");
  const begun = canBegin ? beginFigure(figures, key.key, sheet) : undefined;
  if (begun) return begun;
  if (!isUnderWay) return { ...figures, isFor: "page" };
  const ended: KeyStep = { at, isUnderWay, passed, ...endDraft(draft), isFor: "nobody" };
  switch (meaning) {
    case "writes":
      return draft ? continueDraft(figures, { ...draft, isStraight }, key.key) : ended;
    case "ends":
      // Keep an invalid text, and select it. The user can correct it, or replace it with the next figure.
      return ended.lost ? selectUnclearText(figures, ended.lost) : ended;
    case "leads":
      return rememberPassed(figures, moveMark(figures, ended, key, sheet), key, sheet);
    case "opens":
      return draft ? ended : { ...ended, passed: [], isFor: "grid" };
    case "leaves":
      return { ...ended, isUnderWay: false, passed: [], isFor: "page" };
    case "gives up":
      return { at, isUnderWay, isFor: "nobody" };
    case "nothing":
      return { ...figures, isFor: "nobody" };
    case "passes":
      return { ...figures, isFor: "page" };
  }
}

/**
 * Call after a double click. Starts to edit the figure in the marked cell. Returns undefined if no figure can
 * be entered there.
 */
export function openFigure({ at, draft: before }: Marked, sheet: Sheet): Step | undefined {
  const draft = startDraft(at, sheet);
  return draft && { draft, isUnderWay: true, ...endDraft(before) };
}

/**
 * Call when the text in the input field has changed, because the user has typed, pasted or undone something.
 */
export function changeText({ draft, ...figures }: EntryState, text: string): Step {
  return { ...figures, draft: draft && { ...draft, text, selection: "end", isUnclear: false } };
}

/**
 * Saves the figure, but the user may continue with another one. An invalid text stays in the field for
 * correction. Call for example when the user closes the on-screen keyboard.
 */
export function finishFigure({ draft, ...figures }: EntryState): Step {
  const ended = endDraft(draft);
  return ended.lost ? { ...figures, draft } : { ...figures, ...ended };
}

/**
 * Saves the figure, and ends the entry. Call when the user does something else, such as a click outside of
 * the grid.
 */
export function endEntry({ draft }: EntryState): Step {
  return { isUnderWay: false, ...endDraft(draft) };
}

/**
 * Call when the row or column of the figure no longer exists. Further digits then belong to no cell, so that
 * they can't end up in another one.
 */
export function dropCell({ draft, ...figures }: EntryState): Step {
  const { saved, lost } = endDraft(draft);
  const nobodys: Draft = { text: "", selection: "end" };
  // If the user has opened the figure and changed nothing, there is nothing to report.
  return { ...figures, draft: nobodys, ...(draft && (saved || lost) && { lost: draft }) };
}

function startDraft(at: Place, sheet: Sheet, key?: string): Draft | undefined {
  const cell = sheet.cellAt(at);
  const start = cell && startEdit(cell.shown, getDecimalSign(), key);
  return start && { ...start, cell, isStraight: start.isAnew === true };
}

/**
 * Begins a figure in the marked cell. If that is not possible, the typed text belongs to no cell, and will
 * not be saved.
 */
function beginFigure(figures: Marked, key: string, sheet: Sheet): KeyStep | undefined {
  const { at, isUnderWay, passed = [] } = figures;
  const draft = startDraft(at, sheet, key);
  const isPassed = draft?.cell && passed.includes(cellKeyOf(draft.cell));
  if (draft && !isPassed) return { ...figures, draft, isUnderWay: true, isFor: "nobody" };
  if (!isFigureKey(key)) return undefined;
  // If the user was only reading the grid, the key may be a shortcut of the host page.
  const isFor = isUnderWay ? "nobody" : "page";
  return { ...figures, draft: { text: key, selection: "end" }, isUnderWay: true, isFor };
}

const cellKeyOf = ({ sid, place: { line, def } }: FigureCell) => `${sid} ${def.colId} ${line.key}`;

function continueDraft(figures: Marked, draft: Draft, key: string): KeyStep {
  if (draft.cell) return { ...figures, draft: { ...draft, selection: "end" }, isFor: "field" };
  const text = key.length === 1 ? draft.text + key : draft.text;
  return { ...figures, draft: { ...draft, text }, isFor: "nobody" };
}

/** Selects the whole text, so that the next digit replaces it. */
function selectUnclearText(figures: Marked, unclear: Draft): KeyStep {
  const isTypedAnew = { isAnew: true, isStraight: true };
  const draft: Draft = { ...unclear, ...isTypedAnew, selection: "all", isUnclear: true };
  return { ...figures, draft, isFor: "nobody" };
}

function endDraft(draft: Draft | undefined): DraftEnd {
  const { cell, text = "", isAnew } = draft ?? {};
  if (!cell || !isUnambiguous(text, cell.shown, getDecimalSign())) {
    // Report the text only if it contains a digit. Otherwise, the user has entered no figure.
    return draft && /\p{Nd}/u.test(text) ? { lost: draft } : {};
  }
  const value = parseChangedFigure(text, cell.shown, getDecimalSign(), isAnew);
  return value === undefined ? {} : { saved: { cell, value } };
}

const isSame = (one: Place, other: Place) => one.row === other.row && one.column === other.column;

function isBeyondGrid({ row, column }: Place, { rowCount, columnCount }: Sheet): boolean {
  return row > rowCount || column >= columnCount;
}

function moveMark({ at, draft }: Marked, ended: KeyStep, key: FigureKey, sheet: Sheet): KeyStep {
  const { rowCount, columnCount, rowsInView } = sheet;
  const last = { row: rowCount, column: columnCount - 1 };
  if (key.key === "Tab") {
    const next = findNextCell(at, key.shiftKey ? -1 : 1, sheet);
    // After the last cell, Tab moves the focus out of the grid. But if the user was typing a figure in the
    // last cell, more figures may follow. Then keep the focus, so that they don't get into another field.
    if (!isSame(next, at) || draft) return { ...ended, at: next };
    return { at: clampPlace(at, last), isUnderWay: false, passed: [], isFor: "page" };
  }
  // A single press can lead one step out of the grid. A held arrow key stops at the last cell. Page Down does
  // the same, unless it is pressed in the last row.
  const stops = key.repeat || (key.key === "PageDown" && at.row < rowCount);
  const room = stops && !isBeyondGrid(at, sheet) ? 0 : 1;
  const next = moveByKey(at, key, rowsInView) ?? at;
  return {
    ...ended,
    at: clampPlace(next, { row: last.row + room, column: last.column + room }),
  };
}

/**
 * Adds the cell that the user has just left to the passed cells. If the user has gone back, clears the list
 * instead, because they may now want to replace earlier figures.
 */
function rememberPassed(
  { at, passed = [] }: Marked,
  step: KeyStep,
  key: FigureKey,
  sheet: Sheet,
): KeyStep {
  if (!step.isUnderWay || isSame(step.at, at)) return step;
  if (key.shiftKey || /Up|Left/.test(key.key)) return { ...step, passed: [] };
  const left = sheet.cellAt(at);
  return left ? { ...step, passed: [...passed, cellKeyOf(left)] } : step;
}

/**
 * Returns the position of the next cell for figures, row by row, or of the previous one. If there is none,
 * returns a position in the header row or below the last row.
 */
function findNextCell({ row, column }: Place, step: 1 | -1, sheet: Sheet): Place {
  const { rowCount, columnCount } = sheet;
  const count = rowCount * columnCount;
  // A position such as row 4.5 means that the marked row was removed. Continue with the first cell of the row
  // after it. Do the same after the last column.
  const isBetween = row % 1 > 0 || column === columnCount;
  const index = isBetween ? Math.floor(row) * columnCount - 0.5 : (row - 1) * columnCount + column;
  const from = Math.max(-1, Math.min(index, count));
  let next = step > 0 ? Math.floor(from) + 1 : Math.ceil(from) - 1;
  for (; next >= 0 && next < count; next += step) {
    const place = { row: 1 + Math.floor(next / columnCount), column: next % columnCount };
    // Don't skip a row that is still loading, because the user's next figure may belong to it.
    const isMeant = sheet.isRowLoading(place.row) ? place.column === column : sheet.cellAt(place);
    if (isMeant) return place;
  }
  return { row: step > 0 ? rowCount + 1 : 0, column };
}
