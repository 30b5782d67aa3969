import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { WidgetPanes } from "./WidgetPanes.ts";

/** Tells what a click on a cell is about. */
export class CellGestures {
  readonly #grid: GridWidget;
  readonly #panes: WidgetPanes;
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
