import type { AriaCellOrder } from "./AriaCellOrder.ts";
import { type CellPosition, type GridSize, moveByKeyWithinGrid } from "./moveByKey.ts";
import {
  FIRST_CELL,
  type GridOrder,
  locateTrackedCell,
  syncTrackedCell,
  trackCell,
  trackCellAfterKey,
} from "./TrackedCell.ts";

export type KeyPress = Pick<
  KeyboardEvent,
  "key" | "ctrlKey" | "altKey" | "metaKey" | "shiftKey" | "repeat" | "preventDefault"
>;

/** A grid whose cells the user can reach with the arrow keys. */
export interface KeyboardGrid extends GridOrder {
  elementAt(position: CellPosition): Element | undefined;
  /**
   * Returns the position of the cell that contains the element. The column is negative if the element is in a
   * row, but not in a cell.
   */
  findPosition(target: Element): CellPosition | undefined;
  reveal(position: CellPosition): void;
  /**
   * Handles keys that do something in a cell, such as Enter. Returns false if the key has no effect there.
   */
  handleKey(event: KeyPress, cell: Element | undefined): boolean;
}

interface DrawnCells {
  readonly ariaOrder: AriaCellOrder;
  readonly rowsInView: number;
  onDrawn: () => void;
}

/**
 * The current cell of a grid for the keyboard. The focus stays on the grid itself, which tells screen readers
 * the current cell (`aria-activedescendant`).
 */
export class GridCursor {
  readonly #grid: KeyboardGrid;
  readonly #cells: DrawnCells;
  #scroller: HTMLElement | undefined;
  /** The cell from which the next arrow key moves. */
  currentCell = FIRST_CELL;
  #currentElement: Element | undefined;
  #hasFocus = false;

  constructor(grid: KeyboardGrid, cells: DrawnCells) {
    this.#grid = grid;
    this.#cells = cells;
  }

  /**
   * Tracks whether the grid has the focus, until the returned function is called. Uses its own listeners,
   * because React ignores events while it changes the page, and a closing card or menu returns the focus at
   * this time.
   */
  attach(scroller: HTMLElement): () => void {
    this.#scroller = scroller;
    this.#cells.onDrawn = this.#updateCurrentCell;
    const showOutlineIfVisible = () => scroller.matches(":focus-visible") && this.#showOutline();
    const handleFocusChange = ({ type, target, relatedTarget }: FocusEvent) => {
      this.#hasFocus = type === "focusin";
      const isFromOutside = !(relatedTarget instanceof Node && scroller.contains(relatedTarget));
      // Wait until the calling code has finished. It may hide the outline right after it has moved the focus,
      // for example when a menu closes.
      if (this.#hasFocus && isFromOutside) queueMicrotask(showOutlineIfVisible);
      const isInnerElement = target instanceof Element && target.matches("[tabindex='-1']");
      // The user has clicked a focusable element within the grid. Move the focus back to the grid, which
      // needs the keys.
      if (this.#hasFocus && isInnerElement) scroller.focus({ preventScroll: true });
      else this.#updateCurrentCell();
    };
    const end = new AbortController();
    const { signal } = end;
    scroller.addEventListener("focusin", handleFocusChange, { signal });
    scroller.addEventListener("focusout", handleFocusChange, { signal });
    // Not `pointerdown`, because browsers also fire that when a finger starts to scroll.
    scroller.addEventListener("mousedown", this.#onMouseDown, { signal });
    return () => end.abort();
  }

  get size(): GridSize {
    const { columnIds, rowCount } = this.#grid;
    return { rowCount, columnCount: columnIds.length, rowsInView: this.#cells.rowsInView };
  }

  /** Moves the cursor to a cell that is already visible. Doesn't scroll. */
  moveToVisibleCell(position: CellPosition): void {
    this.currentCell = trackCell(position, this.#grid, this.currentCell);
  }

  /**
   * Moves the cursor after a key press, shows its outline and scrolls to it. While the user enters figures,
   * the position may be one step beyond the last cell.
   */
  moveAndScrollTo(position: CellPosition): void {
    this.#showOutline();
    this.currentCell = trackCellAfterKey(position, this.#grid, this.currentCell);
    this.#grid.reveal(position);
    this.#updateCurrentCell();
  }

  /**
   * Moves the cursor to the cell that contains the element. Used when the user clicks a cell behind a loading
   * mask. Returns false if the element is in no cell.
   */
  moveToCellContaining(target: Element): boolean {
    const position = this.#grid.findPosition(target);
    if (!position || position.column < 0) return false;
    this.moveAndScrollTo(position);
    return true;
  }

  /** Call before other rows load. The cursor is then in the first row when the user returns to the grid. */
  goToFirstRow(): void {
    this.currentCell = { ...this.currentCell, row: FIRST_CELL.row };
  }

  /** Moves the cursor to the clicked cell, even if the click also opens a menu. */
  readonly #onMouseDown = ({ target }: MouseEvent): void => {
    this.#scroller?.removeAttribute("data-keys");
    const position = target instanceof Element ? this.#grid.findPosition(target) : undefined;
    if (!position || position.column < 0) return;
    this.moveToVisibleCell(position);
    this.#updateCurrentCell();
  };

  readonly onKeyDown = (event: KeyPress): void => {
    if (event.metaKey) return;
    this.#showOutline();
    if (
      this.#grid.handleKey(event, this.#currentElement) ||
      (!event.altKey && this.#moveByKey(event))
    ) {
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
    const position = moveByKeyWithinGrid(this.position, event, this.size);
    if (position) this.moveAndScrollTo(position);
    return position !== undefined;
  }

  get position(): CellPosition {
    return locateTrackedCell(this.currentCell, this.#grid);
  }

  readonly #updateCurrentCell = (): void => {
    const scroller = this.#scroller;
    // Until the user has entered the grid, the cursor stays in the first row, even if another row becomes the
    // first.
    const staysInFirstRow = !this.#hasFocus && this.currentCell.row === FIRST_CELL.row;
    if (!staysInFirstRow) this.currentCell = syncTrackedCell(this.currentCell, this.#grid);
    const element = this.#hasFocus ? this.#grid.elementAt(this.position) : undefined;
    if (!scroller || element === this.#currentElement) return;
    this.#currentElement?.removeAttribute("data-current");
    this.#currentElement = element;
    scroller.removeAttribute("aria-activedescendant");
    if (!element) return;
    element.setAttribute("data-current", "");
    // A column header may still be hidden from screen readers if it has just scrolled into view.
    element.removeAttribute("aria-hidden");
    scroller.setAttribute("aria-activedescendant", this.#cells.ariaOrder.getOrCreateId(element));
  };
}
