import type { CellOrder } from "./CellOrder.ts";
import { clampPlace, moveByKey, type Place } from "./moveByKey.ts";

export type KeyPress = Pick<
  KeyboardEvent,
  "key" | "ctrlKey" | "altKey" | "metaKey" | "shiftKey" | "repeat" | "preventDefault"
>;

/** What the keys of a grid can lead to. */
export interface KeyedGrid {
  /** The ids of all columns from the left edge to the right. */
  readonly columnIds: readonly string[];
  /** Without that of the headers. */
  readonly rowCount: number;
  /** By which a row is known wherever it stands; empty until it has come, undefined where it stays. */
  rowIdAt?(row: number): string | undefined;
  findRow?(id: string): number | undefined;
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

/** In place of a row or column behind the last one, however many there are. */
const BEHIND = Number.POSITIVE_INFINITY;

/** Leads the keys of a grid, which has the focus as a whole and tells which of its cells is meant. */
export class GridCursor {
  readonly #grid: KeyedGrid;
  readonly #cells: Drawn;
  #scroller: HTMLElement | undefined;
  #place: Place = { row: 1, column: 0 };
  #columnId: string | undefined;
  #rowId: string | undefined;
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

  /** How far keys can lead. */
  get size() {
    const { columnIds, rowCount } = this.#grid;
    return { rowCount, columnCount: columnIds.length, rowsInView: this.#cells.rowsInView };
  }

  /** Keys go on from here. */
  goTo(place: Place): void {
    this.#place = place;
    this.#columnId = this.#grid.columnIds[place.column];
    this.#rowId = this.#grid.rowIdAt?.(place.row);
  }

  /** A key has led here, be it behind the last cell, and its user is to see that. */
  leadTo(place: Place): void {
    const { rowCount, columnCount } = this.size;
    this.#showKeys();
    this.goTo({
      row: place.row > rowCount ? BEHIND : place.row,
      column: place.column < columnCount ? place.column : BEHIND,
    });
    this.#grid.reveal(place);
    this.#mark();
  }

  /** Other rows are to come. Whoever comes back to the grid then is at the first of them. */
  goToTop(): void {
    this.goTo({ row: 1, column: this.place.column });
    this.#rowId = "";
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
    const { rowCount, columnCount, rowsInView } = this.size;
    const place = moveByKey(this.place, event, rowsInView);
    if (place) this.leadTo(clampPlace(place, { row: rowCount, column: columnCount - 1 }));
    return place !== undefined;
  }

  /** Where the marked cell stands by now. Where its column has gone, keys lead on from its place. */
  get place(): Place {
    const { columnIds } = this.#grid;
    const { column } = this.#place;
    const isThere = this.#columnId === undefined || columnIds[column] === this.#columnId;
    const known = isThere ? column : columnIds.indexOf(this.#columnId ?? "");
    return { row: this.#findRow(), column: find(known < 0 ? column : known, columnIds.length - 1) };
  }

  #findRow(): number {
    const { row } = this.#place;
    const { rowCount } = this.#grid;
    const id = this.#grid.rowIdAt?.(row);
    // One that has come only now is known from now on.
    if (this.#rowId === "") this.#rowId = id;
    if (!this.#rowId || id === this.#rowId) return find(row, rowCount);
    // No key does to another row what was meant for one that has gone.
    return this.#grid.findRow?.(this.#rowId) ?? Math.min(row, rowCount + 1) - 0.5;
  }

  readonly #mark = (): void => {
    const scroller = this.#scroller;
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

/** There may be fewer by now, or more. */
function find(place: number, last: number): number {
  return place === BEHIND ? last + 1 : Math.min(place, last);
}
