import type { CellOrder } from "./CellOrder.ts";
import { type Arrangement, FIRST, findMarked, keepMark, leadMark, markAt } from "./Mark.ts";
import { type GridSize, moveReader, type Place } from "./moveByKey.ts";

export type KeyPress = Pick<
  KeyboardEvent,
  "key" | "ctrlKey" | "altKey" | "metaKey" | "shiftKey" | "repeat" | "preventDefault"
>;

/** What the keys of a grid can lead to. */
export interface KeyedGrid extends Arrangement {
  elementAt(place: Place): Element | undefined;
  /** Below zero where no column is meant. */
  placeOf(target: Element): Place | undefined;
  reveal(place: Place): void;
  /** Tells whether the key does something to its cell, and does it. */
  press(event: KeyPress, cell: Element | undefined): boolean;
}

interface Drawn {
  readonly order: CellOrder;
  readonly rowsInView: number;
  onDrawn: () => void;
}

/** Leads the keys of a grid, which has the focus as a whole and tells which of its cells is meant. */
export class GridCursor {
  readonly #grid: KeyedGrid;
  readonly #cells: Drawn;
  #scroller: HTMLElement | undefined;
  /** Keys go on from here. */
  marked = FIRST;
  #current: Element | undefined;
  #hasFocus = false;

  constructor(grid: KeyedGrid, cells: Drawn) {
    this.#grid = grid;
    this.#cells = cells;
  }

  /**
   * Follows the focus until the returned function is called. The view library would not tell of the
   * focus that comes back from a closing card or menu.
   */
  attach(scroller: HTMLElement): () => void {
    this.#scroller = scroller;
    this.#cells.onDrawn = this.#mark;
    const showIfFramed = () => scroller.matches(":focus-visible") && this.#showKeys();
    const follow = ({ type, target, relatedTarget }: FocusEvent) => {
      this.#hasFocus = type === "focusin";
      const isFromOutside = !(relatedTarget instanceof Node && scroller.contains(relatedTarget));
      // Whoever leads the focus here may take the frame away at once, as after a menu.
      if (this.#hasFocus && isFromOutside) queueMicrotask(showIfFramed);
      const isPart = target instanceof Element && target.matches("[tabindex='-1']");
      // What was clicked in the grid would keep the keys for itself.
      if (this.#hasFocus && isPart) scroller.focus({ preventScroll: true });
      else this.#mark();
    };
    const end = new AbortController();
    const { signal } = end;
    scroller.addEventListener("focusin", follow, { signal });
    scroller.addEventListener("focusout", follow, { signal });
    // A finger that only scrolls leads nowhere.
    scroller.addEventListener("mousedown", this.#point, { signal });
    return () => end.abort();
  }

  get size(): GridSize {
    const { columnIds, rowCount } = this.#grid;
    return { rowCount, columnCount: columnIds.length, rowsInView: this.#cells.rowsInView };
  }

  /** Somebody points there. */
  goTo(place: Place): void {
    this.marked = markAt(place, this.#grid, this.marked);
  }

  /** A key has led here, be it behind the last cell, and its user is to see that. */
  leadTo(place: Place): void {
    this.#showKeys();
    this.marked = leadMark(place, this.#grid, this.marked);
    this.#grid.reveal(place);
    this.#mark();
  }

  /**
   * Somebody points there through a mask. Which row it is may be known only once that has gone. Tells whether
   * it is a cell.
   */
  leadToCell(target: Element): boolean {
    const place = this.#grid.placeOf(target);
    if (!place || place.column < 0) return false;
    this.leadTo(place);
    return true;
  }

  /** Other rows are to come. Whoever comes back to the grid then is at the first of them. */
  goToTop(): void {
    this.marked = { ...this.marked, row: FIRST.row };
  }

  /** Keys go on from where the pointer was, also after a menu that it has opened. */
  readonly #point = ({ target }: MouseEvent): void => {
    this.#scroller?.removeAttribute("data-keys");
    const place = target instanceof Element ? this.#grid.placeOf(target) : undefined;
    if (!place || place.column < 0) return;
    this.goTo(place);
    this.#mark();
  };

  readonly onKeyDown = (event: KeyPress): void => {
    if (event.metaKey) return;
    this.#showKeys();
    if (this.#grid.press(event, this.#current) || (!event.altKey && this.#move(event))) {
      event.preventDefault();
    }
  };

  /** Browsers differ in what makes a focus visible or hides it once there is one. */
  #showKeys(): void {
    this.#scroller?.setAttribute("data-keys", "");
  }

  #move(event: KeyPress): boolean {
    const place = moveReader(this.place, event, this.size);
    if (place) this.leadTo(place);
    return place !== undefined;
  }

  /** Where the marked cell stands by now. */
  get place(): Place {
    return findMarked(this.marked, this.#grid);
  }

  readonly #mark = (): void => {
    const scroller = this.#scroller;
    // Whoever is still to come finds whichever row is the first one then.
    const isAwaited = !this.#hasFocus && this.marked.row === FIRST.row;
    if (!isAwaited) this.marked = keepMark(this.marked, this.#grid);
    const element = this.#hasFocus ? this.#grid.elementAt(this.place) : undefined;
    if (!scroller || element === this.#current) return;
    this.#current?.removeAttribute("data-current");
    this.#current = element;
    scroller.removeAttribute("aria-activedescendant");
    if (!element) return;
    element.setAttribute("data-current", "");
    // The header of a column that has just come into view.
    element.removeAttribute("aria-hidden");
    scroller.setAttribute("aria-activedescendant", this.#cells.order.idOf(element));
  };
}
