import type { AriaCellOrder } from "./AriaCellOrder.ts";
import {
  FIRST_CELL,
  type GridOrder,
  locateMark,
  markAt,
  moveMark,
  updateMark,
} from "./CellMark.ts";
import { type GridSize, moveByKeyWithinGrid, type Place } from "./moveByKey.ts";

export type KeyPress = Pick<
  KeyboardEvent,
  "key" | "ctrlKey" | "altKey" | "metaKey" | "shiftKey" | "repeat" | "preventDefault"
>;

/** A grid that can be controlled by the keyboard. */
export interface KeyboardGrid extends GridOrder {
  elementAt(place: Place): Element | undefined;
  /**
   * Returns the position to which an element belongs. Its column is negative if the element belongs to none.
   */
  placeOf(target: Element): Place | undefined;
  reveal(place: Place): void;
  /** Does what the key does in this cell. Returns false if the key has no effect there. */
  handleKey(event: KeyPress, cell: Element | undefined): boolean;
}

interface DrawnCells {
  readonly ariaOrder: AriaCellOrder;
  readonly rowsInView: number;
  onDrawn: () => void;
}

/**
 * Moves the keyboard cursor of a grid. The whole grid has the focus, and tells screen readers which cell is
 * the current one.
 */
export class GridCursor {
  readonly #grid: KeyboardGrid;
  readonly #cells: DrawnCells;
  #scroller: HTMLElement | undefined;
  /** The cell from which the next key starts. */
  marked = FIRST_CELL;
  #current: Element | undefined;
  #hasFocus = false;

  constructor(grid: KeyboardGrid, cells: DrawnCells) {
    this.#grid = grid;
    this.#cells = cells;
  }

  /**
   * Follows the focus until the returned function is called. React would not report the focus that a closing
   * card or menu returns, because it ignores events while it changes the page.
   */
  attach(scroller: HTMLElement): () => void {
    this.#scroller = scroller;
    this.#cells.onDrawn = this.#updateCurrentCell;
    const showIfFramed = () => scroller.matches(":focus-visible") && this.#showOutline();
    const follow = ({ type, target, relatedTarget }: FocusEvent) => {
      this.#hasFocus = type === "focusin";
      const isFromOutside = !(relatedTarget instanceof Node && scroller.contains(relatedTarget));
      // Wait a moment, because the code that moves the focus here may hide the outline right afterwards, for
      // example after a menu.
      if (this.#hasFocus && isFromOutside) queueMicrotask(showIfFramed);
      const isPart = target instanceof Element && target.matches("[tabindex='-1']");
      // The user has clicked an element within the grid. If it kept the focus, the grid would not get the
      // keys.
      if (this.#hasFocus && isPart) scroller.focus({ preventScroll: true });
      else this.#updateCurrentCell();
    };
    const end = new AbortController();
    const { signal } = end;
    scroller.addEventListener("focusin", follow, { signal });
    scroller.addEventListener("focusout", follow, { signal });
    // Unlike `pointerdown`, this event is not fired when a finger only scrolls.
    scroller.addEventListener("mousedown", this.#onMouseDown, { signal });
    return () => end.abort();
  }

  get size(): GridSize {
    const { columnIds, rowCount } = this.#grid;
    return { rowCount, columnCount: columnIds.length, rowsInView: this.#cells.rowsInView };
  }

  /** Moves the cursor to a cell that is already visible. */
  goTo(place: Place): void {
    this.marked = markAt(place, this.#grid, this.marked);
  }

  /**
   * Moves the cursor because of a key, shows its outline and scrolls to it. The place may be after the last
   * cell.
   */
  leadTo(place: Place): void {
    this.#showOutline();
    this.marked = moveMark(place, this.#grid, this.marked);
    this.#grid.reveal(place);
    this.#updateCurrentCell();
  }

  /**
   * Moves the cursor to a cell that the user has clicked through a loading mask. If other rows are loading,
   * the row is only known when they have arrived. Returns false if the element belongs to no cell.
   */
  leadToCell(target: Element): boolean {
    const place = this.#grid.placeOf(target);
    if (!place || place.column < 0) return false;
    this.leadTo(place);
    return true;
  }

  /**
   * Call when other rows are about to load. If the user then returns to the grid, the cursor is in the first
   * row.
   */
  goToFirstRow(): void {
    this.marked = { ...this.marked, row: FIRST_CELL.row };
  }

  /** The next key starts from the cell that was clicked, even if the click has opened a menu. */
  readonly #onMouseDown = ({ target }: MouseEvent): void => {
    this.#scroller?.removeAttribute("data-keys");
    const place = target instanceof Element ? this.#grid.placeOf(target) : undefined;
    if (!place || place.column < 0) return;
    this.goTo(place);
    this.#updateCurrentCell();
  };

  readonly onKeyDown = (event: KeyPress): void => {
    if (event.metaKey) return;
    this.#showOutline();
    if (this.#grid.handleKey(event, this.#current) || (!event.altKey && this.#moveByKey(event))) {
      event.preventDefault();
    }
  };

  /**
   * Shows the outline of the current cell. `:focus-visible` is not enough, because browsers differ in when it
   * applies to a focused element.
   */
  #showOutline(): void {
    this.#scroller?.setAttribute("data-keys", "");
  }

  #moveByKey(event: KeyPress): boolean {
    const place = moveByKeyWithinGrid(this.place, event, this.size);
    if (place) this.leadTo(place);
    return place !== undefined;
  }

  /** The current position of the marked cell. */
  get place(): Place {
    return locateMark(this.marked, this.#grid);
  }

  readonly #updateCurrentCell = (): void => {
    const scroller = this.#scroller;
    // As long as the user has not entered the grid, the cursor stays in the first row, even if that becomes
    // another one.
    const isAwaited = !this.#hasFocus && this.marked.row === FIRST_CELL.row;
    if (!isAwaited) this.marked = updateMark(this.marked, this.#grid);
    const element = this.#hasFocus ? this.#grid.elementAt(this.place) : undefined;
    if (!scroller || element === this.#current) return;
    this.#current?.removeAttribute("data-current");
    this.#current = element;
    scroller.removeAttribute("aria-activedescendant");
    if (!element) return;
    element.setAttribute("data-current", "");
    // The header of a column that has just scrolled into view may still be hidden from screen readers.
    element.removeAttribute("aria-hidden");
    scroller.setAttribute("aria-activedescendant", this.#cells.ariaOrder.idOf(element));
  };
}
