import { getIgnoredZoom, scaleOf } from "../scaleOf.ts";

const SCROLL_EVERY_MS = 250;
const SCROLL_STEP_PX = 50;
/** The list scrolls if the finger is this close to its edge. */
const MARGIN_PX = SCROLL_STEP_PX / 3;

/**
 * The share of another row that must be covered before it moves away. It is more than half, so that the user
 * can easily drop a row between two others.
 */
const COVERED = 2 / 3;

/** If the user drops a row this far from the list, it goes back. */
const FAR_PX = 100;

/** Where a row was dropped: its new position, or the drop target. */
export type Landing = number | "target";

type Pointer = Pick<PointerEvent, "clientX" | "clientY">;

interface Parts {
  /** In the order of the list. */
  readonly rows: readonly HTMLElement[];
  /** The index of the dragged row. */
  readonly from: number;
  readonly scroller: HTMLElement;
  readonly target: HTMLElement | null;
  /** Whether the user can change the order. If not, rows can only be dropped on the target. */
  readonly canMove: boolean;
}

/** The position of a row before the drag, within the scrolled content. */
interface Place {
  readonly row: HTMLElement;
  readonly top: number;
  readonly height: number;
}

/**
 * Moves a row with the finger until it is dropped. The other rows make room for it. This only changes styles.
 * After the drop, the caller must draw the rows in their new order.
 */
export class RowDrag {
  readonly #parts: Parts;
  readonly #places: readonly Place[];
  readonly #timer: ReturnType<typeof setInterval>;
  readonly #end = new AbortController();
  /**
   * The factors by which the page enlarges the rows and the list. All lengths in this class are those on the
   * screen.
   */
  readonly #scale: number;
  readonly #scrollScale: number;
  /** The distance from the finger to the top of the row. */
  readonly #grabOffset: number;
  readonly #zoom: number;
  /** The position of the finger, in the coordinates of `getBoundingClientRect`. */
  #x = 0;
  #y = 0;
  #landing: Landing;

  constructor(parts: Parts, pointer: Pointer) {
    const { from, rows, scroller } = parts;
    this.#parts = parts;
    this.#scale = rows[from] ? scaleOf(rows[from]) : 1;
    this.#scrollScale = scaleOf(scroller);
    this.#places = rows.map((row) => {
      const { top, height } = row.getBoundingClientRect();
      return { row, top: top + this.#scrolled, height };
    });
    this.#landing = from;
    this.#zoom = getIgnoredZoom(scroller);
    this.#readPointer(pointer);
    this.#grabOffset = (rows[from]?.getBoundingClientRect().top ?? this.#y) - this.#y;
    this.#timer = setInterval(() => this.#scrollAtEdge(), SCROLL_EVERY_MS);
    for (const [index, row] of rows.entries()) row.dataset.drag = index === from ? "row" : "aside";
  }

  get ended(): AbortSignal {
    return this.#end.signal;
  }

  get #scrolled(): number {
    return this.#parts.scroller.scrollTop * this.#scrollScale;
  }

  #readPointer({ clientX, clientY }: Pointer): void {
    this.#x = clientX / this.#zoom;
    this.#y = clientY / this.#zoom;
  }

  moveTo(pointer: Pointer): void {
    this.#readPointer(pointer);
    this.#moveRows();
  }

  #moveRows(): void {
    this.#landing = this.#findLanding();
    const { from, target } = this.#parts;
    const isOver = this.#landing === "target";
    if (target) target.dataset.drag = isOver ? "over" : "possible";
    const { height = 0 } = this.#places[from] ?? {};
    for (const [index, { row }] of this.#places.entries()) {
      const shift = index === from ? this.#findOffset(isOver) : this.#shiftOf(index) * height;
      row.style.translate = `0 ${shift / this.#scale}px`;
      if (index === from) row.dataset.drag = isOver ? "landing" : "row";
    }
  }

  /** Returns the distance of the dragged row from its original position. */
  #findOffset(isOver: boolean): number {
    const { from, target } = this.#parts;
    if (this.#isFar()) return 0;
    const { height = 0, top = 0 } = this.#places[from] ?? {};
    const slot = isOver && target?.querySelector(".drop-slot")?.getBoundingClientRect();
    if (slot) return (slot.top + slot.bottom - height) / 2 + this.#scrolled - top;
    const last = this.#places.at(-1) ?? { top, height };
    // If the row went further down, the list would become longer, and scroll forever.
    const lowest = last.top + last.height - height - top;
    return Math.min(this.#y + this.#grabOffset + this.#scrolled - top, lowest);
  }

  /** Removes all styles, and returns where the row was dropped. */
  end(): Landing {
    clearInterval(this.#timer);
    this.#end.abort();
    for (const { row } of this.#places) {
      row.style.removeProperty("translate");
      delete row.dataset.drag;
    }
    delete this.#parts.target?.dataset.drag;
    return this.#landing;
  }

  #isFar(): boolean {
    const { left, right, top, bottom } = this.#parts.scroller.getBoundingClientRect();
    const isBeside = this.#x < left - FAR_PX || this.#x > right + FAR_PX;
    return isBeside || this.#y < top - FAR_PX || this.#y > bottom + FAR_PX;
  }

  /** Returns where the row would be dropped now. Another row makes room if enough of it is covered. */
  #findLanding(): Landing {
    const { canMove, from, target } = this.#parts;
    if (this.#isFar()) return from;
    const box = target?.getBoundingClientRect();
    if (box && this.#y >= box.top && this.#y <= box.bottom) return "target";
    if (!canMove) return from;
    const top = this.#y + this.#grabOffset + this.#scrolled;
    const bottom = top + (this.#places[from]?.height ?? 0);
    const isPassed = ({ top: start, height }: Place, index: number) =>
      index < from ? top < start + height * (1 - COVERED) : bottom > start + height * COVERED;
    const before = this.#places.slice(0, from).filter(isPassed).length;
    const after = this.#places.filter(
      (place, index) => index > from && isPassed(place, index),
    ).length;
    return from - before + after;
  }

  #shiftOf(index: number): -1 | 0 | 1 {
    const { from } = this.#parts;
    if (typeof this.#landing !== "number") return 0;
    if (index > from && index <= this.#landing) return -1;
    return index < from && index >= this.#landing ? 1 : 0;
  }

  #scrollAtEdge(): void {
    const { scroller, target } = this.#parts;
    const list = scroller.getBoundingClientRect();
    // The target covers the top of the list.
    const upper = target?.getBoundingClientRect().bottom ?? list.top;
    if (this.#landing === "target" || this.#isFar()) return;
    if (this.#y >= list.bottom - MARGIN_PX) scroller.scrollTop += SCROLL_STEP_PX;
    else if (this.#y <= upper + MARGIN_PX) scroller.scrollTop -= SCROLL_STEP_PX;
    else return;
    this.#moveRows();
  }
}
