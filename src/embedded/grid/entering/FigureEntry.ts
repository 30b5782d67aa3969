import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import type { CellPosition } from "../../../shared/grid-cells/moveByKey.ts";
import type { TrackedCell } from "../../../shared/grid-cells/TrackedCell.ts";
import { firePageEvent } from "../../host/events.ts";
import { getSid } from "../../host/page.ts";
import { getDecimalSeparator } from "../../text/pageTexts.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import { canEditCell, hasEditableCells } from "./editableCells.ts";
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
  type KeyResult,
  openFigure,
} from "./figureEntryRules.ts";
import { makeUnsavedFigureMessage } from "./figureIdentity.ts";
import type { PressedKey } from "./figureKeys.ts";
import { formatWithUnitOf } from "./numericEdit.ts";

type Cursor = Pick<GridCursor, "currentCell" | "position" | "size" | "moveAndScrollTo">;

/**
 * The state of a grid while the user enters figures, one after the other. `figureEntryRules.ts` has all rules
 * for this, so start there. Answers, messages and other windows can move or hide the input field, but never
 * change its text.
 */
export class FigureEntry {
  readonly #grid: GridWidget;
  /** Only the functions of `figureEntryRules.ts` change this state. */
  state: EntryState = { isActive: false };
  /**
   * The cell for the next key. It is stored here, because the view of the grid may be created again while the
   * user enters figures.
   */
  markedCell: TrackedCell | undefined = undefined;
  /**
   * Whether the user has clicked on another row after entering a figure. They may enter the next one there.
   */
  #mayContinueInOtherRow = false;
  /** Messages about figures that were not saved, which the user may not have seen yet. */
  #unsavedFigureMessages: readonly string[] = [];

  constructor(grid: GridWidget) {
    this.#grid = grid;
    observeFields(this);
  }

  get draft(): Draft | undefined {
    return this.state.draft;
  }

  /**
   * The cell in which the user is typing. Unlike `draft`, this doesn't change with each character, so views
   * that only need the cell are not redrawn.
   */
  get draftCell(): FigureCell | undefined {
    return this.draft?.cell;
  }

  /** Whether the user is entering figures. True from the first figure until they do something else. */
  get isActive(): boolean {
    return this.state.isActive;
  }

  /**
   * Whether the rows must keep their order, although the server may sort them by the figures that the user is
   * entering.
   */
  get mustKeepRowOrder(): boolean {
    return this.isActive || this.#mayContinueInOtherRow;
  }

  get canEnterFigures(): boolean {
    return this.isActive || hasEditableCells(this.#grid);
  }

  /** Returns which part must also handle the key, such as "page" for the host page. */
  handleKey(key: PressedKey, cursor: Cursor, isCaretAtEnd?: boolean): KeyResult["nextHandler"] {
    if (!this.canEnterFigures) return "page";
    const { position } = cursor;
    const result = applyKey(
      { ...this.state, position },
      key,
      this.#makeFigureGrid(cursor),
      isCaretAtEnd,
    );
    this.#applyResult(result);
    if (result.position !== position) cursor.moveAndScrollTo(result.position);
    this.markedCell = cursor.currentCell;
    return result.nextHandler;
  }

  /**
   * Call after a double click. Opens the figure in the marked cell for editing. Returns false if the user
   * can't enter a figure there.
   */
  editMarkedCell(cursor: Cursor): boolean {
    const result = openFigure(
      { ...this.state, position: cursor.position },
      this.#makeFigureGrid(cursor),
    );
    if (!result) return false;
    this.#applyResult(result);
    this.markedCell = cursor.currentCell;
    return true;
  }

  changeText(text: string): void {
    this.#applyResult(changeText(this.state, text));
  }

  finishFigure(): void {
    this.#applyResult(finishFigure(this.state));
  }

  endEntry(): void {
    this.#mayContinueInOtherRow = false;
    this.#applyResult(endEntry(this.state));
  }

  /**
   * Call when the user clicks on another row. Saves the current figure, but doesn't move any rows, because
   * the user may enter the next figure in this row.
   */
  endFigureKeepingRowOrder(): void {
    this.#mayContinueInOtherRow = this.mustKeepRowOrder;
    this.#applyResult(endEntry(this.state));
  }

  /**
   * Call after each answer. If the row or column of the figure no longer exists, tells the user that the
   * figure was not saved. Waits until no more answers are expected, because the next one could bring the cell
   * back.
   */
  detachDraftIfCellGone(): void {
    const { draftCell } = this;
    if (draftCell && this.#grid.isIdle && !this.#grid.hasCell(draftCell.gridCell))
      this.#applyResult(detachDraftFromCell(this.state));
  }

  /**
   * Tells the user that a figure was not saved. Host pages show one message at a time, so the new message
   * repeats the earlier ones, which the user may have missed while typing from paper.
   */
  reportUnsavedFigure(message: string): void {
    this.#unsavedFigureMessages = [...this.#unsavedFigureMessages, message];
    firePageEvent("error", { msg: this.#unsavedFigureMessages.join("\n") });
  }

  /**
   * Call when the user has clicked, or pressed a key that belongs to no figure. They have then seen the
   * messages, so the next one need not repeat them.
   */
  clearUnsavedFigureMessages(): void {
    this.#unsavedFigureMessages = [];
  }

  #applyResult({ draft, isActive, passedCells, toSave, unsaved }: EntryResult): void {
    this.state = { draft, isActive, passedCells };
    if (isActive) this.#mayContinueInOtherRow = false;
    if (unsaved)
      this.reportUnsavedFigure(
        makeUnsavedFigureMessage(this.#grid, unsaved.cell?.gridCell, unsaved.text),
      );
    if (toSave)
      void this.#grid.sentFigures.save(toSave.cell.gridCell, toSave.value, toSave.cell.sid);
    if (!isActive) this.#grid.sentFigures.sendLastFigure();
  }

  #makeFigureGrid({ size, currentCell }: Cursor): FigureGrid {
    const grid = this.#grid;
    const { lines } = grid.rows;
    // While other rows are loading, it is unknown to which row the arrow keys have moved. Only a row that the
    // user has clicked is certain.
    const { areRowsLoading } = grid.pendingChanges;
    const find = ({ row, column }: CellPosition): GridCell | undefined => {
      const line = lines[row - 1];
      const def = grid.columns.shownColumns[column]?.def;
      return line && def && { line, def, isTotal: false };
    };
    return {
      ...size,
      cellAt(position) {
        const gridCell = find(position);
        if (!gridCell || !canEditCell(grid, gridCell)) return undefined;
        if (areRowsLoading && currentCell.row.id !== gridCell.line.key) return undefined;
        return { gridCell, sid: getSid(), previousContent: readVisibleContent(grid, gridCell) };
      },
      isRowLoading(row) {
        const line = lines[row - 1];
        return line !== undefined && (areRowsLoading || !line.row);
      },
    };
  }
}

/** Returns the visible content of a cell, including a figure that the server has not saved yet. */
function readVisibleContent(grid: GridWidget, cell: GridCell): unknown {
  const serverContent = cell.line.row?.[cell.def.colId];
  const enteredValue = grid.sentFigures.findPendingValue(cell);
  return enteredValue === undefined
    ? serverContent
    : formatWithUnitOf(serverContent, enteredValue, getDecimalSeparator());
}
