import { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { FieldPosition } from "../entering/FieldPosition.ts";
import { KeyboardCapture } from "../entering/KeyboardCapture.ts";
import { OutsideClicks } from "../entering/OutsideClicks.ts";
import type { GridWidget } from "../GridWidget.ts";
import { CellGestures } from "./CellGestures.ts";
import { GridHover } from "./GridHover.ts";
import { GridKeys } from "./GridKeys.ts";
import { GridPanes } from "./GridPanes.ts";

/** Draws the cells of a grid, and handles keys and pointers there. Created for each view of the grid. */
export class GridDrawing {
  readonly #grid: GridWidget;
  readonly panes: GridPanes;
  readonly hover: GridHover;
  readonly fieldPosition: FieldPosition;
  readonly cursor: GridCursor;
  readonly gestures: CellGestures;

  /** The ids of all elements start with `id`. */
  constructor(grid: GridWidget, id: string) {
    const panes = new GridPanes(grid, id);
    const keys = new GridKeys(grid, panes);
    this.#grid = grid;
    this.panes = panes;
    this.hover = new GridHover(panes);
    this.fieldPosition = new FieldPosition(grid, panes);
    this.cursor = new GridCursor(keys, panes.cells);
    this.gestures = new CellGestures(grid, panes, keys, this.cursor);
  }

  /** Draws the cells in `scroller`, and handles its events, until the returned function is called. */
  attach(scroller: HTMLElement): () => void {
    const { panes, cursor } = this;
    const { figureEntry } = this.#grid;
    // The view may be created again while the user is entering figures. The next figure must then be for the
    // same cell.
    if (figureEntry.isActive && figureEntry.markedCell) cursor.currentCell = figureEntry.markedCell;
    const ends = [
      panes.cells.attach(scroller),
      cursor.attach(scroller),
      new KeyboardCapture(scroller, figureEntry, cursor).listen(),
      new OutsideClicks(scroller, figureEntry, cursor).listen(),
    ];
    return () => {
      for (const end of ends) end();
    };
  }
}
