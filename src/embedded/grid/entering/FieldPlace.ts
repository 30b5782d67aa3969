import { observeFields } from "../../../shared/core/observeFields.ts";
import { scaleOf } from "../../../shared/ui/scaleOf.ts";
import type { WidgetPanes } from "../drawing/WidgetPanes.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";

/** Keeps the field in which a figure is entered over its cell. */
export class FieldPlace {
  readonly #grid: GridWidget;
  readonly #panes: WidgetPanes;
  /** In pixels of the grid. */
  box = { left: 0, top: 0, width: 0 };
  /** Its user has scrolled the cell out of sight. What is typed next leads back there. */
  isAway = false;

  constructor(grid: GridWidget, panes: WidgetPanes) {
    this.#grid = grid;
    this.#panes = panes;
    observeFields(this);
  }

  /** Rows or columns may stand elsewhere. Whoever is typing sees the cell wherever that is. */
  keepInView(): void {
    const { cell } = this.#grid.entering;
    if (!cell || this.isAway) return;
    this.#panes.reveal(cell.place);
    this.#cover(cell.place);
  }

  comeBack(): void {
    this.isAway = false;
    this.keepInView();
  }

  /** Its user has scrolled. A wheel may turn on while the next figure is typed, and must not cut that short. */
  follow(): void {
    const { cell } = this.#grid.entering;
    if (cell) this.isAway = !this.#cover(cell.place) && this.#grid.has(cell.place);
  }

  /** Tells whether the cell can be seen. Until it comes again, the field stays where it is. */
  #cover(place: GridPlace): boolean {
    const cell = this.#panes.cellOf(place);
    if (!cell?.checkVisibility()) return false;
    const origin = this.#panes.cells.element?.parentElement?.getBoundingClientRect();
    const { left, top, width } = cell.getBoundingClientRect();
    const scale = scaleOf(cell);
    this.box = {
      left: (left - (origin?.left ?? 0)) / scale,
      top: (top - (origin?.top ?? 0)) / scale,
      width: width / scale,
    };
    return true;
  }
}
