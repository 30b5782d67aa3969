import { observeFields } from "../../../shared/core/observeFields.ts";
import type { CellMark } from "../../../shared/grid-cells/CellMark.ts";
import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import type { Place } from "../../../shared/grid-cells/moveByKey.ts";
import { firePageEvent } from "../../host/events.ts";
import { getSid } from "../../host/page.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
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
  type KeyStep,
  openFigure,
  type Sheet,
  type Step,
} from "./figures.ts";
import { describeUnsavedFigure } from "./identifyFigure.ts";
import { formatFigureLike } from "./numericEdit.ts";

type Cursor = Pick<GridCursor, "marked" | "place" | "size" | "leadTo">;

/**
 * The figures that the user enters in a grid, one after the other. `figures.ts` has the rules for this, so
 * start there. Answers, messages and other windows can move or hide the field, but never change its text.
 */
export class FigureEntry {
  readonly #grid: GridWidget;
  /** The current state. Only the functions of `figures.ts` change it. */
  state: EntryState = { isUnderWay: false };
  /** The marked cell. It is stored here because the grid may be drawn again while the user enters figures. */
  marked: CellMark | undefined = undefined;
  /** After entering a figure, the user has clicked on another row. They may enter the next figure there. */
  #mayContinue = false;
  /** The messages about figures that were not saved, since the user last looked at the screen. */
  #unsavedMessages: readonly string[] = [];

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  /** The figure that the user is typing. */
  get draft(): Draft | undefined {
    return this.state.draft;
  }

  /**
   * The cell of the draft. Views that need nothing else should use this, because it doesn't change with each
   * letter.
   */
  get cell(): FigureCell | undefined {
    return this.draft?.cell;
  }

  /** Whether the user is entering figures, and has done nothing else since the first one. */
  get isUnderWay(): boolean {
    return this.state.isUnderWay;
  }

  /** Whether the rows must stay in their places, because the user is entering figures. */
  get holdsRows(): boolean {
    return this.isUnderWay || this.#mayContinue;
  }

  /** Whether the next key can begin a figure. */
  get canBegin(): boolean {
    return this.isUnderWay || this.#grid.hasEditableCells;
  }

  /** Handles a key. Returns what else must handle it. */
  handleKey(key: FigureKey, cursor: Cursor, isCaretAtEnd?: boolean): KeyStep["isFor"] {
    if (!this.canBegin) return "page";
    const { place: at } = cursor;
    const step = applyKey({ ...this.state, at }, key, this.#sheetOf(cursor), isCaretAtEnd);
    this.#applyStep(step);
    if (step.at !== at) cursor.leadTo(step.at);
    this.marked = cursor.marked;
    return step.isFor;
  }

  /** Call after a double click. Returns false if the marked cell doesn't accept figures. */
  openMarkedCell(cursor: Cursor): boolean {
    const step = openFigure({ ...this.state, at: cursor.place }, this.#sheetOf(cursor));
    if (!step) return false;
    this.#applyStep(step);
    this.marked = cursor.marked;
    return true;
  }

  changeText(text: string): void {
    this.#applyStep(changeText(this.state, text));
  }

  finishFigure(): void {
    this.#applyStep(finishFigure(this.state));
  }

  endEntry(): void {
    this.#mayContinue = false;
    this.#applyStep(endEntry(this.state));
  }

  /**
   * Call when the user clicks on another row. Ends the current figure, but keeps the rows in their places for
   * the next one.
   */
  continueInOtherRow(): void {
    this.#mayContinue = this.holdsRows;
    this.#applyStep(endEntry(this.state));
  }

  /** Call after each answer. Ends the draft if its cell no longer exists and no more answers are expected. */
  dropDraftIfCellGone(): void {
    const { cell } = this;
    if (cell && this.#grid.isIdle && !this.#grid.hasCell(cell.place))
      this.#applyStep(dropCell(this.state));
  }

  /**
   * Pages show one message at a time, and users who type from paper may miss the first one. So each message
   * repeats those before it.
   */
  reportUnsaved(message: string): void {
    this.#unsavedMessages = [...this.#unsavedMessages, message];
    firePageEvent("error", { msg: this.#unsavedMessages.join("\n") });
  }

  /**
   * Call when the user has clicked, or pressed a key that is for no figure. They have then seen the messages.
   */
  clearUnsavedMessages(): void {
    this.#unsavedMessages = [];
  }

  #applyStep({ draft, isUnderWay, passed, saved, lost }: Step): void {
    this.state = { draft, isUnderWay, passed };
    if (isUnderWay) this.#mayContinue = false;
    if (lost) this.reportUnsaved(describeUnsavedFigure(this.#grid, lost.cell?.place, lost.text));
    if (saved) this.#grid.actions.onEdited(saved.cell.place, saved.value, saved.cell.sid);
    if (!isUnderWay) this.#grid.sentFigures.sendLast();
  }

  #sheetOf({ size, marked }: Cursor): Sheet {
    const grid = this.#grid;
    const { lines } = grid.rows;
    // While other rows are loading, it is unknown to which row the keys have led. Only a row that the user
    // has clicked is certain.
    const { areRowsLoading } = grid.pendingChanges;
    const find = ({ row, column }: Place): GridCell | undefined => {
      const line = lines[row - 1];
      const def = grid.columns.shown[column]?.def;
      return line && def && { line, def, isTotal: false };
    };
    return {
      ...size,
      cellAt(at) {
        const place = find(at);
        if (!place || !grid.canEdit(place)) return undefined;
        if (areRowsLoading && marked.row.id !== place.line.key) return undefined;
        return { place, sid: getSid(), shown: readShownValue(grid, place) };
      },
      isRowLoading(row) {
        const line = lines[row - 1];
        return line !== undefined && (areRowsLoading || !line.row);
      },
    };
  }
}

/** Returns the content of a cell. A figure that the server has not saved yet counts, too. */
function readShownValue(grid: GridWidget, place: GridCell): unknown {
  const told = place.line.row?.[place.def.colId];
  const sent = grid.sentFigures.findUnsaved(place);
  return sent === undefined ? told : formatFigureLike(told, sent, getDecimalSign());
}
