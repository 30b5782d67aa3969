import { observeFields } from "../../../shared/core/observeFields.ts";
import { scaleOf } from "../../../shared/ui/scaleOf.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { WidgetPanes } from "./WidgetPanes.ts";

/** Where the field lies that covers a cell, in pixels of the grid. */
interface FieldPlace {
  readonly left: number;
  readonly top: number;
  readonly width: number;
}

/** Tells what a click on a cell is about, and keeps the field in which a figure is entered over its cell. */
export class CellGestures {
  readonly #grid: GridWidget;
  readonly #panes: WidgetPanes;
  fieldPlace: FieldPlace = { left: 0, top: 0, width: 0 };
  /** A number that is shown as bars. */
  barcode = "";

  constructor(grid: GridWidget, panes: WidgetPanes) {
    this.#grid = grid;
    this.#panes = panes;
    observeFields(this);
  }

  click(event: MouseEvent): void {
    const { target, shiftKey } = event;
    const place = target instanceof Element && this.#panes.find(target);
    if (!place) return;
    const { actions, entering } = this.#grid;
    entering.goOn();
    if (target instanceof HTMLInputElement) {
      actions.onCheck(place.line, target.checked, shiftKey);
    } else if (!this.#press(place, target)) actions.onCellClick(place, event);
  }

  doubleClick(event: MouseEvent): void {
    const { target } = event;
    const place = target instanceof Element && this.#panes.find(target);
    if (!place || target.closest(".open-control, input, .group-menu-icon, .barcode-icon")) return;
    if (!this.#grid.entering.begin(place)) this.#grid.actions.onCellDoubleClick(place, event);
  }

  /** Rows or columns may stand elsewhere. Whoever is typing sees the cell wherever that is. */
  keepEntered(): void {
    const { entry } = this.#grid.entering;
    if (!entry) return;
    this.#panes.reveal(entry.at);
    this.#coverCell(entry.at);
  }

  /** Its user has scrolled. Whoever scrolls a figure out of sight has gone on from it. */
  followEntered(): void {
    const { entering } = this.#grid;
    const { entry } = entering;
    if (!entry || this.#coverCell(entry.at) || !this.#grid.has(entry.at)) return;
    entering.leaveBehind();
  }

  /** Tells whether the cell can be seen. Until it comes again, the field stays where it is. */
  #coverCell(place: GridPlace): boolean {
    const cell = this.#panes.cellOf(place);
    if (!cell?.checkVisibility()) return false;
    const origin = this.#panes.cells.element?.parentElement?.getBoundingClientRect();
    const { left, top, width } = cell.getBoundingClientRect();
    const scale = scaleOf(cell);
    this.fieldPlace = {
      left: (left - (origin?.left ?? 0)) / scale,
      top: (top - (origin?.top ?? 0)) / scale,
      width: width / scale,
    };
    return true;
  }

  closeBarcode(): void {
    this.barcode = "";
  }

  /** Tells whether the click was on one of the controls in the cell. */
  #press(place: GridPlace & { readonly cell: Element }, target: Element): boolean {
    const control = target.closest(
      ".open-control, .enable-subtotals-control, .group-menu-icon, .barcode-icon",
    );
    if (!control) return false;
    if (control.matches(".open-control")) this.#grid.openRows.toggle(place.line);
    else if (control.matches(".enable-subtotals-control")) this.#grid.showCheckedTotals();
    else if (control.matches(".barcode-icon")) this.barcode = place.cell.textContent ?? "";
    else this.#grid.actions.openCellMenu(place, control);
    return true;
  }
}
