import { scaleOf, untoldZoomOf } from "../scaleOf.ts";

const SCROLL_EVERY_MS = 250;
const SCROLL_STEP_PX = 50;
/** How near to an edge of the list it scrolls. */
const MARGIN_PX = SCROLL_STEP_PX / 3;

/** More than half, so that a row can be let go between two others without care. */
const COVERED = 2 / 3;

/** Who lets go so far from the list has given it up. */
const FAR_PX = 100;

/** Where a row was let go: at a place among the rows, or on what else takes it. */
export type Landing = number | "target";

type Pointer = Pick<PointerEvent, "clientX" | "clientY">;

interface Parts {
  /** In their order. */
  readonly rows: readonly HTMLElement[];
  /** The place of the one that is dragged. */
  readonly from: number;
  /** What scrolls the rows. */
  readonly scroller: HTMLElement;
  readonly target: HTMLElement | null;
  /** The rows can change places; otherwise only the target takes one. */
  readonly canMove: boolean;
}

/** Where a row was when the drag began, in the content of what scrolls. */
interface Place {
  readonly row: HTMLElement;
  readonly top: number;
  readonly height: number;
}

/**
 * One row under a finger, from where it lay to where it is let go. The others make room for it. No
 * element changes its place in the page: whoever owns the rows draws them anew afterwards.
 */
export class RowDrag {
  readonly #parts: Parts;
  readonly #places: readonly Place[];
  readonly #timer: ReturnType<typeof setInterval>;
  readonly #end = new AbortController();
  /** All that is measured here is as on the screen, where the page may draw rows larger. */
  readonly #scale: number;
  readonly #scrollScale: number;
  /** From the finger to the top of the row. */
  readonly #grip: number;
  readonly #zoom: number;
  /** The finger, among the places that elements tell. */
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
    this.#zoom = untoldZoomOf(scroller);
    this.#follow(pointer);
    this.#grip = (rows[from]?.getBoundingClientRect().top ?? this.#y) - this.#y;
    this.#timer = setInterval(() => this.#scroll(), SCROLL_EVERY_MS);
    for (const [index, row] of rows.entries()) row.dataset.drag = index === from ? "row" : "aside";
  }

  get ended(): AbortSignal {
    return this.#end.signal;
  }

  get #scrolled(): number {
    return this.#parts.scroller.scrollTop * this.#scrollScale;
  }

  #follow({ clientX, clientY }: Pointer): void {
    this.#x = clientX / this.#zoom;
    this.#y = clientY / this.#zoom;
  }

  moveTo(pointer: Pointer): void {
    this.#follow(pointer);
    this.#place();
  }

  #place(): void {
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

  /** How far the dragged row is from where it lay. */
  #findOffset(isOver: boolean): number {
    const { from, target } = this.#parts;
    if (this.#isFar()) return 0;
    const { height = 0, top = 0 } = this.#places[from] ?? {};
    const slot = isOver && target?.querySelector(".drop-slot")?.getBoundingClientRect();
    if (slot) return (slot.top + slot.bottom - height) / 2 + this.#scrolled - top;
    const last = this.#places.at(-1) ?? { top, height };
    // Further down, the list would grow by it and scroll on for ever.
    const lowest = last.top + last.height - height - top;
    return Math.min(this.#y + this.#grip + this.#scrolled - top, lowest);
  }

  /** Puts everything back, and tells where the row was let go. */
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

  /** A row makes room when enough of it is covered. */
  #findLanding(): Landing {
    const { canMove, from, target } = this.#parts;
    if (this.#isFar()) return from;
    const box = target?.getBoundingClientRect();
    if (box && this.#y >= box.top && this.#y <= box.bottom) return "target";
    if (!canMove) return from;
    const top = this.#y + this.#grip + this.#scrolled;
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

  #scroll(): void {
    const { scroller, target } = this.#parts;
    const list = scroller.getBoundingClientRect();
    // The target stands over the upper end of the list.
    const upper = target?.getBoundingClientRect().bottom ?? list.top;
    if (this.#landing === "target" || this.#isFar()) return;
    if (this.#y >= list.bottom - MARGIN_PX) scroller.scrollTop += SCROLL_STEP_PX;
    else if (this.#y <= upper + MARGIN_PX) scroller.scrollTop -= SCROLL_STEP_PX;
    else return;
    this.#place();
  }
}
