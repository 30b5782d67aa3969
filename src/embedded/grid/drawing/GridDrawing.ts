import { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { FieldPlace } from "../entering/FieldPlace.ts";
import { HeldKeyboard } from "../entering/HeldKeyboard.ts";
import { PressesElsewhere } from "../entering/PressesElsewhere.ts";
import type { GridWidget } from "../GridWidget.ts";
import { CellGestures } from "./CellGestures.ts";
import { GridHover } from "./GridHover.ts";
import { GridKeys } from "./GridKeys.ts";
import { WidgetPanes } from "./WidgetPanes.ts";

/** One drawing of a grid: its cells, and what keys and pointers do there. */
export class GridDrawing {
  readonly #grid: GridWidget;
  readonly panes: WidgetPanes;
  readonly hover: GridHover;
  readonly fieldPlace: FieldPlace;
  readonly cursor: GridCursor;
  readonly gestures: CellGestures;

  /** The ids of its elements begin with this one. */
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

  /** Follows what is done in its scroller until the returned function is called. */
  attach(scroller: HTMLElement): () => void {
    const { panes, cursor } = this;
    const { entering } = this.#grid;
    // Another drawing of the grid goes on with the list of figures.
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
