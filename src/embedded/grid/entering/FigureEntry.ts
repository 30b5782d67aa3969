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
 * The state of a grid while the user enters figures, one after the other. `figureEntryRules.ts` has all rules
 * for this, so start there. Answers, messages and other windows can move or hide the input field, but never
 * change its text.
 */
export class FigureEntry {
  readonly #grid: GridWidget;
  /** Only the functions of `figureEntryRules.ts` change this state. */
  state: EntryState = { isUnderWay: false };
  /** Stored here, because the view of the grid may be created again while the user enters figures. */
  marked: CellMark | undefined = undefined;
  /**
   * Whether the user has clicked on another row after entering a figure. They may enter the next one there.
   */
  #mayContinue = false;
  /** Messages about figures that were not saved, which the user may not have seen yet. */
  #unsavedMessages: readonly string[] = [];

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  get draft(): Draft | undefined {
    return this.state.draft;
  }

  /**
   * The cell of `draft`. Unlike `draft`, this doesn't change with each typed character, so views that only
   * need the cell are not redrawn.
   */
  get cell(): FigureCell | undefined {
    return this.draft?.cell;
  }

  /** Whether the user has begun to enter figures, and has done nothing else since. */
  get isUnderWay(): boolean {
    return this.state.isUnderWay;
  }

  /**
   * Whether the rows must stay in their places. Servers may sort them by the figures that the user is
   * entering.
   */
  get holdsRows(): boolean {
    return this.isUnderWay || this.#mayContinue;
  }

  get canBegin(): boolean {
    return this.isUnderWay || this.#grid.hasEditableCells;
  }

  /** Returns which part must also handle the key, such as "page" for the host page. */
  handleKey(key: FigureKey, cursor: Cursor, isCaretAtEnd?: boolean): KeyStep["isFor"] {
    if (!this.canBegin) return "page";
    const { place: at } = cursor;
    const step = applyKey({ ...this.state, at }, key, this.#sheetOf(cursor), isCaretAtEnd);
    this.#applyStep(step);
    if (step.at !== at) cursor.leadTo(step.at);
    this.marked = cursor.marked;
    return step.isFor;
  }

  /**
   * Call after a double click. Starts to edit the figure in the marked cell. Returns false if no figure can
   * be entered there.
   */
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
   * Call when the user clicks on another row. Saves the current figure, but keeps the rows in their places,
   * because the next figure may follow there.
   */
  continueInOtherRow(): void {
    this.#mayContinue = this.holdsRows;
    this.#applyStep(endEntry(this.state));
  }

  /**
   * Call after each answer. If the row or column of the figure no longer exists, and no more answers are
   * expected, the user gets a message.
   */
  dropDraftIfCellGone(): void {
    const { cell } = this;
    if (cell && this.#grid.isIdle && !this.#grid.hasCell(cell.place))
      this.#applyStep(dropCell(this.state));
  }

  /**
   * Shows the message together with the earlier ones. Host pages show one message at a time, and users who
   * type from paper may have missed the others.
   */
  reportUnsaved(message: string): void {
    this.#unsavedMessages = [...this.#unsavedMessages, message];
    firePageEvent("error", { msg: this.#unsavedMessages.join("\n") });
  }

  /**
   * Call when the user has clicked, or pressed a key that belongs to no figure. They must then have seen the
   * messages.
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
    // While other rows are loading, it is unknown which row the keys have reached. Only a row that the user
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

/** Returns the visible content of a cell, including a figure that the server has not saved yet. */
function readShownValue(grid: GridWidget, place: GridCell): unknown {
  const told = place.line.row?.[place.def.colId];
  const sent = grid.sentFigures.findUnsaved(place);
  return sent === undefined ? told : formatFigureLike(told, sent, getDecimalSign());
}
