import { clampPlace, moveByKey, type Place } from "../../../shared/grid-cells/moveByKey.ts";
import type { GridPlace } from "../GridActions.ts";
import { type FigureKey, meaningOf } from "./figureKeys.ts";
import { type EditStart, isFigureKey } from "./numericEdit.ts";

/** Whose figure it is: a member and a column, wherever these stand by now. */
export interface FigureCell {
  readonly place: GridPlace;
  /** The dashboard that the figure belongs to. The next one may open before it is entered. */
  readonly sid: string | undefined;
  /** What the cell held before. */
  readonly shown: unknown;
}

/** A figure that is being written. */
export interface Draft extends EditStart {
  /** Nothing where no figure can be entered. What is written is for nobody then. */
  readonly cell?: FigureCell;
  /** It can't be told what the text means. */
  readonly isUnclear?: boolean;
}

/** Where somebody is in a grid, and what he or she writes there. */
export interface Figures {
  /** The marked cell. One step behind the last row or column, there is none. */
  readonly at: Place;
  readonly draft?: Draft | undefined;
  /** Figures are entered, one after the other. Otherwise, the grid is only read. */
  readonly isUnderWay: boolean;
}

/** What there is to be filled in. */
export interface Sheet {
  readonly rowCount: number;
  readonly columnCount: number;
  readonly rowsInView: number;
  /** Whether a cell is for figures. Nobody knows that of a row that has not come yet. */
  isForFigure(place: Place): boolean | undefined;
  /** The figure that a key begins in a cell, or opens there. */
  begin(place: Place, key: string): Draft | undefined;
  isClear(draft: Draft): boolean;
}

/** What becomes of a figure at its end: there is no third way. */
export interface End {
  readonly saved?: Draft;
  /** Its user is to be told. */
  readonly lost?: Draft;
}

/** What a key has led to. */
export interface Step extends Figures, End {
  /** Who has a use for the key beyond that. */
  readonly isFor: "field" | "grid" | "page" | "nobody";
}

/** Whoever has left the end of a figure puts it right. */
export function press(figures: Figures, key: FigureKey, sheet: Sheet, isCaretAtEnd = true): Step {
  const { at, draft, isUnderWay } = figures;
  const isNew = draft?.isNew === true && isCaretAtEnd;
  const meaning = meaningOf(key, isNew)[draft?.cell ? "within" : "between"];
  const begun = !draft && /writes|opens/.test(meaning) && begin(figures, key.key, sheet);
  if (begun) return begun;
  if (!isUnderWay) return { ...figures, isFor: "page" };
  const ended: Step = { at, isUnderWay, ...end(draft, sheet.isClear), isFor: "nobody" };
  switch (meaning) {
    case "writes":
      return draft ? write(figures, { ...draft, isNew }, key.key) : ended;
    case "ends":
      // What is unclear stays to be put right, and the next figure takes its place.
      return ended.lost ? offer(figures, { ...ended.lost, isNew, isUnclear: true }) : ended;
    case "leads":
      return leadOn(figures, ended, key, sheet);
    case "opens":
      return draft ? ended : { ...ended, isFor: "grid" };
    case "leaves":
      return { ...ended, isUnderWay: false, isFor: "page" };
    case "gives up":
      return { at, isUnderWay, isFor: "nobody" };
    case "nothing":
      return { ...figures, isFor: "nobody" };
    case "passes":
      return { ...figures, isFor: "page" };
  }
}

/** Where no figure can be entered, or its first sign is no digit, all of it is for nobody. */
function begin({ at, isUnderWay }: Figures, key: string, sheet: Sheet): Step | undefined {
  const draft = sheet.begin(at, key);
  if (draft) return { at, draft, isUnderWay: true, isFor: "nobody" };
  if (!isFigureKey(key)) return undefined;
  // Of a grid that was only read until now, it may be a shortcut of the page.
  const isFor = isUnderWay ? "nobody" : "page";
  return { at, draft: { text: key, selection: "end" }, isUnderWay: true, isFor };
}

function write(figures: Figures, draft: Draft, key: string): Step {
  if (draft.cell) return { ...figures, draft: { ...draft, selection: "end" }, isFor: "field" };
  const text = key.length === 1 ? draft.text + key : draft.text;
  return { ...figures, draft: { ...draft, text }, isFor: "nobody" };
}

function offer(figures: Figures, draft: Draft): Step {
  return { ...figures, draft: { ...draft, selection: "all" }, isFor: "nobody" };
}

export function end(draft: Draft | undefined, isClear: Sheet["isClear"]): End {
  if (draft?.cell && isClear(draft)) return { saved: draft };
  // A sign alone is no figure.
  return draft && /\d/.test(draft.text) ? { lost: draft } : {};
}

function isBehind({ row, column }: Place, { rowCount, columnCount }: Sheet): boolean {
  return row > rowCount || column >= columnCount;
}

function leadOn({ at, draft }: Figures, ended: Step, key: FigureKey, sheet: Sheet): Step {
  const { rowCount, columnCount, rowsInView } = sheet;
  const last = { row: rowCount, column: columnCount - 1 };
  if (key.key === "Tab") {
    const next = findNext(at, key.shiftKey ? -1 : 1, sheet);
    const isStuck = next.row === at.row && next.column === at.column;
    // Behind the last cell, it leads on to the page, but not in the middle of a list that is longer.
    if (!isStuck || draft) return { ...ended, at: next };
    return { at: clampPlace(at, last), isUnderWay: false, isFor: "page" };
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
    if (sheet.isForFigure(place) ?? place.column === column) return place;
  }
  return { row: step > 0 ? rowCount + 1 : 0, column };
}
