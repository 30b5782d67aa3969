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
 * Decides where a digit goes that the user types in a grid. Start reading here.
 *
 * Users type long lists of figures from paper, without looking at the screen. Therefore:
 * - A digit belongs to the marked cell, or to none. A marked cell is a member and a column, wherever an
 *   answer moves them. Rows stay in their places until the user has finished (`ServerRowStore.hold`).
 * - Everything that was typed is saved, or mentioned in a message, unless the user has cancelled it.
 * - A figure never replaces the previous one, unless the user has gone back to its cell, or has stayed there
 *   with Enter.
 *
 * These files handle a digit, one after the other:
 * - `KeyboardCapture` decides whether the digit is for the grid.
 * - `FigureEntry` stores the state, and calls `press` below.
 * - `figureKeys.ts` defines what each key means.
 * - `SentFigures` saves the figure when it is complete.
 *
 * All other events that can affect a figure have a function here, too. `figures.test.ts` tries them in all
 * orders.
 */

/** The cell that a figure belongs to: a member and a column. */
export interface FigureCell {
  readonly place: GridCell;
  /** The dashboard of the cell. Another one may open before the figure is complete. */
  readonly sid: string | undefined;
  /** The content of the cell before the user began to type. */
  readonly shown: unknown;
}

/** The figure that the user is typing. */
export interface Draft extends EditStart {
  /** Undefined if the text belongs to no cell, because none was marked that accepts figures. */
  readonly cell?: FigureCell;
  /**
   * Whether the figure is new, and the caret has never left its end. The right arrow then leads to the next
   * cell.
   */
  readonly isStraight?: boolean;
  /** Whether it is unclear which figure the text means. */
  readonly isUnclear?: boolean;
}

export interface EntryState {
  readonly draft?: Draft | undefined;
  /** Whether the user is entering figures, one after the other. Otherwise, they only read the grid. */
  readonly isUnderWay: boolean;
  /**
   * The cells that the user has left by going forward. If they reach one of these cells again without going
   * back, rows have changed places. The next figure must then not replace the one in this cell.
   */
  readonly passed?: readonly string[] | undefined;
}

/** What happens to a figure at its end. Empty if it is the same as before. */
interface DraftEnd {
  readonly saved?: { readonly cell: FigureCell; readonly value: number };
  /** The user must be told that this text was not saved. */
  readonly lost?: Draft;
}

/** The result of an event. */
export interface Step extends EntryState, DraftEnd {}

/** The result of a key. */
export interface KeyStep extends Step {
  /** The marked place. One step after the last row or column, there is no cell. */
  readonly at: Place;
  /** What else must handle the key. */
  readonly isFor: "field" | "grid" | "page" | "nobody";
}

/** The size of the grid, and its cells for figures. */
export interface Sheet extends GridSize {
  /** Returns undefined if the cell doesn't accept figures. */
  cellAt(place: Place): FigureCell | undefined;
  /** Whether the row is still loading. Until then, it is unknown which of its cells accept figures. */
  isRowLoading(row: number): boolean;
}

/** The state with the marked place. */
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
  // If the caret has been moved back, the user is correcting the figure.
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
      // An unclear text stays selected. The user can correct it, or replace it with the next figure.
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
 * Call after a double click. Opens the figure in the marked cell, or returns undefined if the cell doesn't
 * accept figures.
 */
export function openFigure({ at, draft: before }: Marked, sheet: Sheet): Step | undefined {
  const draft = startDraft(at, sheet);
  return draft && { draft, isUnderWay: true, ...endDraft(before) };
}

/** Call when the text in the field has changed, because the user has typed, pasted or undone something. */
export function changeText({ draft, ...figures }: EntryState, text: string): Step {
  return { ...figures, draft: draft && { ...draft, text, selection: "end", isUnclear: false } };
}

/**
 * Call when the user pauses, for example by closing the on-screen keyboard. An unclear text stays, so that
 * they can correct it.
 */
export function finishFigure({ draft, ...figures }: EntryState): Step {
  const ended = endDraft(draft);
  return ended.lost ? { ...figures, draft } : { ...figures, ...ended };
}

/** Call when the user does something else. */
export function endEntry({ draft }: EntryState): Step {
  return { isUnderWay: false, ...endDraft(draft) };
}

/** Call when the member or column no longer exists. The rest of the figure then belongs to no cell. */
export function dropCell({ draft, ...figures }: EntryState): Step {
  const { saved, lost } = endDraft(draft);
  const nobodys: Draft = { text: "", selection: "end" };
  // If the user has only opened the figure, nothing is lost.
  return { ...figures, draft: nobodys, ...(draft && (saved || lost) && { lost: draft }) };
}

function startDraft(at: Place, sheet: Sheet, key?: string): Draft | undefined {
  const cell = sheet.cellAt(at);
  const start = cell && startEdit(cell.shown, getDecimalSign(), key);
  return start && { ...start, cell, isStraight: start.isAnew === true };
}

/**
 * Begins a figure. If the cell doesn't accept one, or the first character is no digit, the whole text belongs
 * to no cell.
 */
function beginFigure(figures: Marked, key: string, sheet: Sheet): KeyStep | undefined {
  const { at, isUnderWay, passed = [] } = figures;
  const draft = startDraft(at, sheet, key);
  const isPassed = draft?.cell && passed.includes(cellKeyOf(draft.cell));
  if (draft && !isPassed) return { ...figures, draft, isUnderWay: true, isFor: "nobody" };
  if (!isFigureKey(key)) return undefined;
  // If the user was only reading the grid, the key may be a shortcut of the page.
  const isFor = isUnderWay ? "nobody" : "page";
  return { ...figures, draft: { text: key, selection: "end" }, isUnderWay: true, isFor };
}

const cellKeyOf = ({ sid, place: { line, def } }: FigureCell) => `${sid} ${def.colId} ${line.key}`;

function continueDraft(figures: Marked, draft: Draft, key: string): KeyStep {
  if (draft.cell) return { ...figures, draft: { ...draft, selection: "end" }, isFor: "field" };
  const text = key.length === 1 ? draft.text + key : draft.text;
  return { ...figures, draft: { ...draft, text }, isFor: "nobody" };
}

/** Selects an unclear text, so that the next digit replaces it. */
function selectUnclearText(figures: Marked, unclear: Draft): KeyStep {
  const isTypedAnew = { isAnew: true, isStraight: true };
  const draft: Draft = { ...unclear, ...isTypedAnew, selection: "all", isUnclear: true };
  return { ...figures, draft, isFor: "nobody" };
}

function endDraft(draft: Draft | undefined): DraftEnd {
  const { cell, text = "", isAnew } = draft ?? {};
  if (!cell || !isUnambiguous(text, cell.shown, getDecimalSign())) {
    // A text without digits is no figure, so nothing is lost.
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
    // After the last cell, Tab leaves the grid. But if the user was typing there, their list is longer than
    // the grid, and Tab only marks the next place.
    if (!isSame(next, at) || draft) return { ...ended, at: next };
    return { at: clampPlace(at, last), isUnderWay: false, passed: [], isFor: "page" };
  }
  // A held arrow stops at the last cell. Page Down does the same, unless it starts in the last row.
  const stops = key.repeat || (key.key === "PageDown" && at.row < rowCount);
  const room = stops && !isBeyondGrid(at, sheet) ? 0 : 1;
  const next = moveByKey(at, key, rowsInView) ?? at;
  return {
    ...ended,
    at: clampPlace(next, { row: last.row + room, column: last.column + room }),
  };
}

/**
 * Remembers the cells that the user has left by going forward. If they go back, they can correct all of these
 * cells again.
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

/** Returns the next or the previous cell for figures, row by row. The headers come before the first row. */
function findNextCell({ row, column }: Place, step: 1 | -1, sheet: Sheet): Place {
  const { rowCount, columnCount } = sheet;
  const count = rowCount * columnCount;
  // From a place between two rows, or after the last column, continue with the first cell of the next row.
  const isBetween = row % 1 > 0 || column === columnCount;
  const index = isBetween ? Math.floor(row) * columnCount - 0.5 : (row - 1) * columnCount + column;
  const from = Math.max(-1, Math.min(index, count));
  let next = step > 0 ? Math.floor(from) + 1 : Math.ceil(from) - 1;
  for (; next >= 0 && next < count; next += step) {
    const place = { row: 1 + Math.floor(next / columnCount), column: next % columnCount };
    // Don't skip a row that is still loading. Each figure in the user's list belongs to one row.
    const isMeant = sheet.isRowLoading(place.row) ? place.column === column : sheet.cellAt(place);
    if (isMeant) return place;
  }
  return { row: step > 0 ? rowCount + 1 : 0, column };
}
