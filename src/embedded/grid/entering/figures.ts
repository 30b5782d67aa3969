import {
  clampPlace,
  type GridSize,
  moveByKey,
  type Place,
} from "../../../shared/grid-cells/moveByKey.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridPlace } from "../GridActions.ts";
import { type FigureKey, meaningOf } from "./figureKeys.ts";
import { type EditStart, isClear, isFigureKey, readEdit, startEdit } from "./numericEdit.ts";

/*
 * Where a digit goes that somebody types in a grid. Begin to read here.
 *
 * People enter long lists of figures, and look at nothing but the paper beside the keyboard. So:
 * - A digit is for the cell that is marked, or for nobody. A marked cell belongs to a member and a column,
 *   wherever an answer puts these. Rows stay where they are until all is typed (`ServerRowStore.hold`).
 * - What has been typed is saved, or named in a message, unless its user has given it up.
 * - No figure takes the place of one before, unless its user has gone back there, or stayed by Enter.
 *
 * On its way, a digit passes `HeldKeyboard` (is it for the grid at all?), `Entering` (keeps the state), `press`
 * below, for which `figureKeys.ts` says what each key means, and at the end of its figure `SentFigures`.
 * Whatever else happens to a figure has its function here, too. `figures.test.ts` tries them in all orders.
 */

/** Whose figure it is: a member and a column. */
export interface FigureCell {
  readonly place: GridPlace;
  /** The dashboard that the figure belongs to. The next one may open before it is entered. */
  readonly sid: string | undefined;
  /** What the cell held before. */
  readonly shown: unknown;
}

/** What is being written. */
export interface Draft extends EditStart {
  /** Nothing where no figure can be entered. What is written is for nobody then. */
  readonly cell?: FigureCell;
  /** The caret has never left its end, from where → leads on. */
  readonly isStraight?: boolean;
  /** It can't be told what the text means. */
  readonly isUnclear?: boolean;
}

export interface Figures {
  readonly draft?: Draft | undefined;
  /** Figures are entered, one after the other. Otherwise, the grid is only read. */
  readonly isUnderWay: boolean;
  /** The cells from which keys have led on. They lead there again only after rows have changed places. */
  readonly passed?: readonly string[] | undefined;
}

/** What becomes of a figure at its end. Where it is the one that its cell had, there is nothing to do. */
interface End {
  readonly saved?: { readonly cell: FigureCell; readonly value: number };
  /** Its user is to be told. */
  readonly lost?: Draft;
}

/** What an event has led to. */
export interface Step extends Figures, End {}

/** The same of a key. */
export interface KeyStep extends Step {
  /** The cell that is marked now. One step behind the last row or column, there is none. */
  readonly at: Place;
  /** Who has a use for the key beyond that. */
  readonly isFor: "field" | "grid" | "page" | "nobody";
}

/** What there is to be filled in. */
export interface Sheet extends GridSize {
  /** Nothing where no figure can be entered. */
  cellAt(place: Place): FigureCell | undefined;
  /** Nobody knows yet what can be entered in this row. */
  isToCome(row: number): boolean;
}

/** With the cell that is marked. */
interface Marked extends Figures {
  readonly at: Place;
}

export function press(figures: Marked, key: FigureKey, sheet: Sheet, isCaretAtEnd = true): KeyStep {
  const { at, draft, isUnderWay, passed = [] } = figures;
  // Whoever has gone back in a figure puts it right.
  const isStraight = draft?.isStraight === true && isCaretAtEnd;
  const meaning = meaningOf(key, isStraight)[draft?.cell ? "within" : "between"];
  const canBegin = !draft && (meaning === "writes" || meaning === "opens");
  const begun = canBegin ? begin(figures, key.key, sheet) : undefined;
  if (begun) return begun;
  if (!isUnderWay) return { ...figures, isFor: "page" };
  const ended: KeyStep = { at, isUnderWay, passed, ...end(draft), isFor: "nobody" };
  switch (meaning) {
    case "writes":
      return draft ? goOn(figures, { ...draft, isStraight }, key.key) : ended;
    case "ends":
      // What is unclear stays to be put right, and the next figure takes its place.
      return ended.lost ? offer(figures, ended.lost) : ended;
    case "leads":
      return pass(figures, leadOn(figures, ended, key, sheet), key, sheet);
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

/** A double click opens the figure of the marked cell, if it has one. */
export function open({ at, draft: before }: Marked, sheet: Sheet): Step | undefined {
  const draft = openCell(at, sheet);
  return draft && { draft, isUnderWay: true, ...end(before) };
}

/** The field holds another text: its user types, pastes, or takes something back. */
export function write({ draft, ...figures }: Figures, text: string): Step {
  return { ...figures, draft: draft && { ...draft, text, selection: "end", isUnclear: false } };
}

/** No more is to come for now. What can't be understood stays, to be put right. */
export function finish({ draft, ...figures }: Figures): Step {
  const ended = end(draft);
  return ended.lost ? { ...figures, draft } : { ...figures, ...ended };
}

/** Its user does something else now. */
export function leave({ draft }: Figures): Step {
  return { isUnderWay: false, ...end(draft) };
}

/** The member or the column has gone for good. Nobody else gets the rest of the figure. */
export function drop({ draft, ...figures }: Figures): Step {
  const { saved, lost } = end(draft);
  const nobodys: Draft = { text: "", selection: "end" };
  // What was only opened is no loss.
  return { ...figures, draft: nobodys, ...(draft && (saved || lost) && { lost: draft }) };
}

function openCell(at: Place, sheet: Sheet, key?: string): Draft | undefined {
  const cell = sheet.cellAt(at);
  const start = cell && startEdit(cell.shown, getDecimalSign(), key);
  return start && { ...start, cell, isStraight: start.isAnew === true };
}

/** Where no figure can be entered any more, or its first sign is no digit, all of it is for nobody. */
function begin(figures: Marked, key: string, sheet: Sheet): KeyStep | undefined {
  const { at, isUnderWay, passed = [] } = figures;
  const draft = openCell(at, sheet, key);
  const isPassed = draft?.cell && passed.includes(nameOf(draft.cell));
  if (draft && !isPassed) return { ...figures, draft, isUnderWay: true, isFor: "nobody" };
  if (!isFigureKey(key)) return undefined;
  // Of a grid that was only read until now, it may be a shortcut of the page.
  const isFor = isUnderWay ? "nobody" : "page";
  return { ...figures, draft: { text: key, selection: "end" }, isUnderWay: true, isFor };
}

const nameOf = ({ sid, place: { line, def } }: FigureCell) => `${sid} ${def.colId} ${line.key}`;

function goOn(figures: Marked, draft: Draft, key: string): KeyStep {
  if (draft.cell) return { ...figures, draft: { ...draft, selection: "end" }, isFor: "field" };
  const text = key.length === 1 ? draft.text + key : draft.text;
  return { ...figures, draft: { ...draft, text }, isFor: "nobody" };
}

/** Whatever is typed next takes the place of all of it. */
function offer(figures: Marked, unclear: Draft): KeyStep {
  const isTypedAnew = { isAnew: true, isStraight: true };
  const draft: Draft = { ...unclear, ...isTypedAnew, selection: "all", isUnclear: true };
  return { ...figures, draft, isFor: "nobody" };
}

function end(draft: Draft | undefined): End {
  const { cell, text = "", isAnew } = draft ?? {};
  if (!cell || !isClear(text, cell.shown, getDecimalSign())) {
    // A sign alone is no figure.
    return draft && /\p{Nd}/u.test(text) ? { lost: draft } : {};
  }
  const value = readEdit(text, cell.shown, getDecimalSign(), isAnew);
  return value === undefined ? {} : { saved: { cell, value } };
}

const isSame = (one: Place, other: Place) => one.row === other.row && one.column === other.column;

function isBehind({ row, column }: Place, { rowCount, columnCount }: Sheet): boolean {
  return row > rowCount || column >= columnCount;
}

function leadOn({ at, draft }: Marked, ended: KeyStep, key: FigureKey, sheet: Sheet): KeyStep {
  const { rowCount, columnCount, rowsInView } = sheet;
  const last = { row: rowCount, column: columnCount - 1 };
  if (key.key === "Tab") {
    const next = findNext(at, key.shiftKey ? -1 : 1, sheet);
    // Behind the last cell, it leads on to the page, but not in the middle of a list that is longer.
    if (!isSame(next, at) || draft) return { ...ended, at: next };
    return { at: clampPlace(at, last), isUnderWay: false, passed: [], isFor: "page" };
  }
  // Whoever holds an arrow down wants the last cell, as does whoever turns on to it.
  const stops = key.repeat || (key.key === "PageDown" && at.row < rowCount);
  const room = stops && !isBehind(at, sheet) ? 0 : 1;
  const next = moveByKey(at, key, rowsInView) ?? at;
  return {
    ...ended,
    at: clampPlace(next, { row: last.row + room, column: last.column + room }),
  };
}

/** Whoever goes back may put right what stands there, also on the way on from it. */
function pass({ at, passed = [] }: Marked, step: KeyStep, key: FigureKey, sheet: Sheet): KeyStep {
  if (!step.isUnderWay || isSame(step.at, at)) return step;
  if (key.shiftKey || /Up|Left/.test(key.key)) return { ...step, passed: [] };
  const left = sheet.cellAt(at);
  return left ? { ...step, passed: [...passed, nameOf(left)] } : step;
}

/** The next cell for a figure or the one before, row by row. Headers stand before the first one. */
function findNext({ row, column }: Place, step: 1 | -1, sheet: Sheet): Place {
  const { rowCount, columnCount } = sheet;
  const count = rowCount * columnCount;
  // Between two rows, and behind the last column, all of the next row is to come.
  const isBetween = row % 1 > 0 || column === columnCount;
  const index = isBetween ? Math.floor(row) * columnCount - 0.5 : (row - 1) * columnCount + column;
  const from = Math.max(-1, Math.min(index, count));
  let next = step > 0 ? Math.floor(from) + 1 : Math.ceil(from) - 1;
  for (; next >= 0 && next < count; next += step) {
    const place = { row: 1 + Math.floor(next / columnCount), column: next % columnCount };
    // One that has not come yet is not passed over: each figure keeps its place in a list.
    const isMeant = sheet.isToCome(place.row) ? place.column === column : sheet.cellAt(place);
    if (isMeant) return place;
  }
  return { row: step > 0 ? rowCount + 1 : 0, column };
}
