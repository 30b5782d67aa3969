import { observeFields } from "../../../shared/core/observeFields.ts";
import { getElementScale } from "../../../shared/ui/elementScale.ts";
import type { GridPanes } from "../drawing/GridPanes.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";

/** Keeps the input field over the cell whose figure the user is typing. */
export class FieldPosition {
  readonly #grid: GridWidget;
  readonly #panes: GridPanes;
  /** The position and width of the field in the grid, in pixels. */
  box = { left: 0, top: 0, width: 0 };
  /** Whether the user has scrolled the cell out of view. The next key scrolls back to it. */
  isScrolledAway = false;

  constructor(grid: GridWidget, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
    observeFields(this);
  }

  /**
   * Call when rows or columns may have moved. Moves the field over its cell, and scrolls there, unless the
   * user has scrolled away.
   */
  keepInView(): void {
    const { draftCell } = this.#grid.figureEntry;
    if (!draftCell || this.isScrolledAway) return;
    this.#panes.scrollToCell(draftCell.gridCell);
    this.#moveFieldOver(draftCell.gridCell);
  }

  scrollBackToCell(): void {
    this.isScrolledAway = false;
    this.keepInView();
  }

  /**
   * Call when the user has scrolled. Moves the field with its cell. The entry of figures doesn't end, because
   * the mouse wheel may still be turning while the user types the next figure.
   */
  moveFieldAfterScroll(): void {
    const { draftCell } = this.#grid.figureEntry;
    if (draftCell)
      this.isScrolledAway =
        !this.#moveFieldOver(draftCell.gridCell) && this.#grid.hasCell(draftCell.gridCell);
  }

  /**
   * Moves the field over the cell. If the cell is not visible, returns false and leaves the field where it
   * is.
   */
  #moveFieldOver(gridCell: GridCell): boolean {
    const cell = this.#panes.findVisibleElement(gridCell);
    if (!cell?.checkVisibility()) return false;
    const origin = this.#panes.cells.element?.parentElement?.getBoundingClientRect();
    const { left, top, width } = cell.getBoundingClientRect();
    const scale = getElementScale(cell);
    this.box = {
      left: (left - (origin?.left ?? 0)) / scale,
      top: (top - (origin?.top ?? 0)) / scale,
      width: width / scale,
    };
    return true;
  }
}
