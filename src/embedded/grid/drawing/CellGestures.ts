import { observeFields } from "../../../shared/core/observeFields.ts";
import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { GridKeys } from "./GridKeys.ts";
import type { GridPanes } from "./GridPanes.ts";

/**
 * Systems let users choose how much time may pass between the clicks of a double click. This is the maximum.
 */
const MAX_DOUBLE_CLICK_MS = 1000;

/** Selects the checkboxes, buttons and icons in cells that users can click. */
const CONTROL_SELECTOR =
  "input, .open-control, .enable-subtotals-control, .group-menu-icon, .barcode-icon";

/** Handles clicks and double clicks on cells, checkboxes and buttons in cells. */
export class CellGestures {
  readonly #grid: GridWidget;
  readonly #panes: GridPanes;
  readonly #keys: GridKeys;
  readonly #cursor: GridCursor;
  #pressedControl: HTMLElement | undefined;
  /**
   * The cell of the last click. After a double click, that of its first click, because the row may move
   * before the second one.
   */
  #lastClick: { readonly place: GridCell; readonly time: number } | undefined;
  /** The number whose barcode is shown in a popup. Empty if there is no popup. */
  shownBarcode = "";

  constructor(grid: GridWidget, panes: GridPanes, keys: GridKeys, cursor: GridCursor) {
    this.#grid = grid;
    this.#panes = panes;
    this.#keys = keys;
    this.#cursor = cursor;
    observeFields(this);
  }

  handlePointerDown({ target }: Pick<PointerEvent, "target">): void {
    const control = target instanceof Element && target.closest<HTMLElement>(CONTROL_SELECTOR);
    this.#pressedControl = control || undefined;
  }

  handleClick(event: MouseEvent): void {
    const { target, shiftKey, detail, timeStamp: time } = event;
    const cell = target instanceof Element && this.#panes.findCell(target);
    const pressed = this.#pressedControl;
    this.#pressedControl = undefined;
    if (!cell) return;
    // If the pointer slips off a checkbox or button before it is released, browsers report a click on the
    // element around it. Click the checkbox or button instead.
    if (detail > 0 && pressed && pressed !== target && target.contains(pressed)) {
      pressed.click();
      return;
    }
    if (detail <= 1) this.#lastClick = { place: cell, time };
    const { checkedMembers, clicks } = this.#grid;
    if (target instanceof HTMLInputElement) {
      checkedMembers.check(cell.line, target.checked, shiftKey);
    } else if (!this.#activateControl(cell, target)) clicks.handleClick(cell, event);
  }

  handleDoubleClick(event: MouseEvent): void {
    const { target } = event;
    const found = target instanceof Element && this.#panes.findCell(target);
    if (!found || target.closest(CONTROL_SELECTOR)) return;
    const cell = this.#findFirstClickedCell(event) ?? found;
    this.#cursor.moveToVisibleCell(this.#keys.positionOfCell(cell));
    const isOpened = this.#grid.figureEntry.editMarkedCell(this.#cursor);
    if (!isOpened) this.#grid.clicks.handleDoubleClick(cell, event);
  }

  /**
   * Returns the cell of the first click of a double click. After this click, an answer may have put another
   * row under the pointer.
   */
  #findFirstClickedCell({ timeStamp }: MouseEvent): GridCell | undefined {
    const clicked = this.#lastClick;
    if (!clicked || timeStamp - clicked.time > MAX_DOUBLE_CLICK_MS) return undefined;
    const { place } = clicked;
    const line = this.#grid.findLine(place.line.key);
    return line && this.#grid.hasCell(place) ? { ...place, line } : undefined;
  }

  closeBarcode(): void {
    this.shownBarcode = "";
  }

  /**
   * Does what the clicked checkbox, button or icon is for. Returns false if the user has clicked something
   * else.
   */
  #activateControl(place: GridCell & { readonly cell: Element }, target: Element): boolean {
    const control = target.closest(CONTROL_SELECTOR);
    if (!control) return false;
    if (control.matches(".open-control")) this.#grid.rowExpansion.toggle(place.line);
    else if (control.matches(".enable-subtotals-control"))
      void this.#grid.setTotalsHidden("hideGridCheckedTotals", false);
    else if (control.matches(".barcode-icon")) this.shownBarcode = place.cell.textContent;
    else this.#grid.menu.openForCell(place, control);
    return true;
  }
}
