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
  /** Its cells are being filled in. Whoever goes on from the last one is at none then. */
  readonly isBeingFilled?: boolean;
  /** The next cell that can be filled in, or the one before, row by row. */
  findNext?(from: Place, step: 1 | -1): Place | undefined;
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
  #place: Place = { row: 1, column: 0 };
  #isOutside = false;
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
      // Nobody fills the cells any more, so whoever comes back is at one of them.
      if (this.#hasFocus && this.#isOutside && !this.#grid.isBeingFilled) this.goTo(this.#place);
      const isPart = target instanceof Element && target.matches("[tabindex='-1']");
      // What was clicked in the grid would keep the keys for itself.
      if (this.#hasFocus && isPart) scroller.focus({ preventScroll: true });
      else this.#mark();
    };
    const end = new AbortController();
    const { signal } = end;
    scroller.addEventListener("focusin", follow, { signal });
    scroller.addEventListener("focusout", follow, { signal });
    scroller.addEventListener("pointerdown", this.#point, { signal });
    return () => end.abort();
  }

  /** Its place lies behind the last row or column, so that no cell is marked. */
  get isOutside(): boolean {
    return this.#isOutside;
  }

  /** Keys go on from here. */
  goTo(place: Place, canLeave = false): void {
    const { columnIds, rowCount } = this.#grid;
    this.#isOutside = canLeave && (place.row > rowCount || place.column >= columnIds.length);
    this.#place = this.#clamp(place);
    this.#columnId = columnIds[this.#place.column];
    this.#rowId = this.#grid.rowIdAt?.(this.#place.row);
  }

  #clamp(place: Place): Place {
    const { columnIds, rowCount } = this.#grid;
    const room = this.#isOutside ? 1 : 0;
    return clampPlace(place, { row: rowCount + room, column: columnIds.length - 1 + room });
  }

  /** Other rows are to come. Whoever comes back to the grid then is at the first of them. */
  goToTop(): void {
    this.goTo({ row: 1, column: this.#find().column });
    this.#rowId = "";
  }

  /** Keys go on from where the pointer was, also after a menu that it has opened. */
  readonly #point = ({ target }: PointerEvent): void => {
    this.#scroller?.removeAttribute("data-keys");
    const place = target instanceof Element ? this.#grid.placeOf(target) : undefined;
    if (!place || place.column < 0) return;
    this.goTo(place);
    this.#mark();
  };

  readonly onKeyDown = (event: KeyPress): void => {
    if (event.metaKey) return;
    this.#showKeys();
    // Its row may have been moved out of sight.
    if (/^\d$/.test(event.key) && !event.ctrlKey && !this.#current) this.#reveal();
    if (this.#grid.press(event, this.#current) || (!event.altKey && this.#move(event))) {
      event.preventDefault();
    }
  };

  /** To the next cell that can be filled in, or behind the last one. False if it was there already. */
  goOn(step: 1 | -1): boolean {
    const from = this.#find();
    const end = { row: step > 0 ? Number.MAX_SAFE_INTEGER : 0, column: from.column };
    this.goTo(this.#grid.findNext?.(from, step) ?? end, true);
    this.#reveal();
    return this.#place.row !== from.row || this.#place.column !== from.column;
  }

  /** Browsers differ in what makes a focus visible or hides it once there is one. */
  #showKeys(): void {
    this.#scroller?.setAttribute("data-keys", "");
  }

  #move(event: KeyPress): boolean {
    const { row, column } = this.#find();
    // The row below one that has gone stands in its place.
    const isNext = this.#findRow() === undefined && event.key === "ArrowDown";
    const from = { row: isNext ? row - 1 : row, column };
    const place = moveByKey(from, event, this.#cells.rowsInView);
    if (!place) return false;
    const { isBeingFilled = false } = this.#grid;
    // Whoever holds a key down wants the last cell.
    const canLeave = event.key.startsWith("Arrow") && (!event.repeat || this.#isOutside);
    this.goTo(place, isBeingFilled && canLeave);
    this.#reveal();
    return true;
  }

  #reveal(): void {
    this.#grid.reveal(this.#find());
    this.#mark();
  }

  /** Its row and column may stand elsewhere by now. Where one has gone, keys lead on from its place. */
  #find(): Place {
    const { columnIds } = this.#grid;
    const { row, column } = this.#place;
    const isThere = this.#columnId === undefined || columnIds[column] === this.#columnId;
    const known = isThere ? column : columnIds.indexOf(this.#columnId ?? "");
    return this.#clamp({ row: this.#findRow() ?? row, column: known < 0 ? column : known });
  }

  /** Where the row stands by now; nothing if it has gone. */
  #findRow(): number | undefined {
    const { row } = this.#place;
    const id = this.#grid.rowIdAt?.(row);
    // One that has come only now is known from now on.
    if (this.#rowId === "") this.#rowId = id;
    return !this.#rowId || id === this.#rowId ? row : this.#grid.findRow?.(this.#rowId);
  }

  readonly #mark = (): void => {
    const scroller = this.#scroller;
    // No key does to another row what was meant for one that has gone.
    const isThere = this.#hasFocus && this.#findRow() !== undefined;
    const element = isThere ? this.#grid.elementAt(this.#find()) : undefined;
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
