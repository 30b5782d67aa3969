import { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { FieldPlace } from "../entering/FieldPlace.ts";
import { HeldKeyboard } from "../entering/HeldKeyboard.ts";
import { PressesElsewhere } from "../entering/PressesElsewhere.ts";
import type { GridWidget } from "../GridWidget.ts";
import { CellGestures } from "./CellGestures.ts";
import { GridHover } from "./GridHover.ts";
import { GridKeys } from "./GridKeys.ts";
import { WidgetPanes } from "./WidgetPanes.ts";

/** The cells of a grid while it is on the page, and everything that handles keys and pointers there. */
export class GridDrawing {
  readonly #grid: GridWidget;
  readonly panes: WidgetPanes;
  readonly hover: GridHover;
  readonly fieldPlace: FieldPlace;
  readonly cursor: GridCursor;
  readonly gestures: CellGestures;

  /** `id` is the prefix of all element ids. */
  constructor(grid: GridWidget, id: string) {
    const panes = new WidgetPanes(grid, id);
    const keys = new GridKeys(grid, panes);
    this.#grid = grid;
    this.panes = panes;
    this.hover = new GridHover(panes);
    this.fieldPlace = new FieldPlace(grid, panes);
    this.cursor = new GridCursor(keys, panes.cells);
    this.gestures = new CellGestures(grid, panes, keys, this.cursor);
  }

  /** Draws the cells in `scroller`, and handles its events, until the returned function is called. */
  attach(scroller: HTMLElement): () => void {
    const { panes, cursor } = this;
    const { entering } = this.#grid;
    // If the grid is drawn again while the user enters figures, they continue at the same cell.
    if (entering.isUnderWay && entering.marked) cursor.marked = entering.marked;
    const ends = [
      panes.cells.attach(scroller),
      cursor.attach(scroller),
      new HeldKeyboard(scroller, entering, cursor).hold(),
      new PressesElsewhere(scroller, entering, cursor).follow(),
    ];
    return () => {
      for (const end of ends) end();
    };
  }
}
