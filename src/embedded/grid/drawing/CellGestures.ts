import { observeFields } from "../../../shared/core/observeFields.ts";
import { scaleOf } from "../../../shared/ui/scaleOf.ts";
import { getSid } from "../../host/page.ts";
import { getDecimalSign } from "../../text/pageTexts.ts";
import { type EditStart, startEdit } from "../cells/numericEdit.ts";
import type { GridPlace } from "../GridActions.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { WidgetPanes } from "./WidgetPanes.ts";

interface Edit {
  readonly at: GridPlace;
  /** The dashboard that the figure belongs to. The next one may open before it is entered. */
  readonly sid: string | undefined;
  readonly start: EditStart;
  /** Where the cell lies, in pixels of the grid. */
  readonly place: { readonly left: number; readonly top: number; readonly width: number };
}

/** Tells what a click on a cell is about, and begins to edit the cells that may be. */
export class CellGestures {
  readonly #grid: GridWidget;
  readonly #panes: WidgetPanes;
  edit: Edit | undefined = undefined;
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
    const { actions } = this.#grid;
    if (target instanceof HTMLInputElement) {
      actions.onCheck(place.line, target.checked, shiftKey);
    } else if (!this.#press(place, target)) actions.onCellClick(place, event);
  }

  doubleClick(event: MouseEvent): void {
    const { target } = event;
    const place = target instanceof Element && this.#panes.find(target);
    if (!place || target.closest(".open-control, input, .group-menu-icon, .barcode-icon")) return;
    if (!this.beginEdit(place, place.cell)) this.#grid.actions.onCellDoubleClick(place, event);
  }

  /** Tells whether the cell can be edited, and the key begins that. Without one, it was a click. */
  beginEdit(at: GridPlace, cell: Element, key?: string): boolean {
    const shown = at.line.row?.[at.def.colId];
    const start = this.#grid.canEdit(at) ? startEdit(shown, getDecimalSign(), key) : undefined;
    if (!start) return false;
    this.edit = { at, sid: getSid(), start, place: this.#measure(cell) };
    return true;
  }

  #measure(cell: Element): Edit["place"] {
    const origin = this.#panes.cells.element?.parentElement?.getBoundingClientRect();
    const { left, top, width } = cell.getBoundingClientRect();
    const scale = scaleOf(cell);
    return {
      left: (left - (origin?.left ?? 0)) / scale,
      top: (top - (origin?.top ?? 0)) / scale,
      width: width / scale,
    };
  }

  /** Stays with its cell. Where that has gone out of sight, the field is left, which saves the figure. */
  followEdited(): void {
    if (!this.edit) return;
    const cell = this.#panes.cellOf(this.edit.at);
    if (cell) this.edit = { ...this.edit, place: this.#measure(cell) };
    else this.#panes.cells.element?.focus();
  }

  /** Without a value, the cell keeps its own. */
  endEdit(value?: number): void {
    const { edit } = this;
    if (!edit) return;
    this.edit = undefined;
    // Whoever has gone elsewhere is not to be called back.
    const { element: scroller } = this.#panes.cells;
    if (scroller?.parentElement?.contains(document.activeElement)) scroller.focus();
    if (value !== undefined) this.#grid.actions.onEdited(edit.at, value, edit.sid);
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
