import { getElementScale, getPointerScale } from "../elementScale.ts";

const SCROLL_INTERVAL_MS = 250;
const SCROLL_STEP_PX = 50;
/** The list scrolls if the finger is this close to its edge. */
const SCROLL_ZONE_PX = SCROLL_STEP_PX / 3;

/**
 * The share of another row that must be covered before it moves away. It is more than half, so that the user
 * can easily drop a row between two others.
 */
const MIN_COVERED_SHARE = 2 / 3;

/** If the user drops a row this far from the list, it goes back. */
const MAX_DISTANCE_PX = 100;

/** Where a row was dropped: its new position, or the drop target. */
export type DropDestination = number | "target";

type Pointer = Pick<PointerEvent, "clientX" | "clientY">;

interface DragOptions {
  /** In the order of the list. */
  readonly rows: readonly HTMLElement[];
  /** The index of the dragged row. */
  readonly from: number;
  readonly scroller: HTMLElement;
  readonly target: HTMLElement | null;
  /** Whether the user can change the order. If not, rows can only be dropped on the target. */
  readonly canReorder: boolean;
}

/** The position of a row before the drag, within the scrolled content. */
interface RowPosition {
  readonly row: HTMLElement;
  readonly top: number;
  readonly height: number;
}

/**
 * Moves a row with the finger until it is dropped. The other rows make room for it. This only changes styles.
 * After the drop, the caller must draw the rows in their new order.
 */
export class RowDrag {
  readonly #options: DragOptions;
  readonly #positions: readonly RowPosition[];
  readonly #timer: ReturnType<typeof setInterval>;
  readonly #controller = new AbortController();
  /**
   * The factors by which the page enlarges the rows and the list. All lengths in this class are those on the
   * screen.
   */
  readonly #rowScale: number;
  readonly #scrollScale: number;
  /** The distance from the finger to the top of the row. */
  readonly #grabOffset: number;
  readonly #pointerScale: number;
  /** The position of the finger, in the coordinates of `getBoundingClientRect`. */
  #x = 0;
  #y = 0;
  #destination: DropDestination;

  constructor(options: DragOptions, pointer: Pointer) {
    const { from, rows, scroller } = options;
    this.#options = options;
    this.#rowScale = rows[from] ? getElementScale(rows[from]) : 1;
    this.#scrollScale = getElementScale(scroller);
    this.#positions = rows.map((row) => {
      const { top, height } = row.getBoundingClientRect();
      return { row, top: top + this.#scrollOffset, height };
    });
    this.#destination = from;
    this.#pointerScale = getPointerScale(scroller);
    this.#storePointerPosition(pointer);
    this.#grabOffset = (rows[from]?.getBoundingClientRect().top ?? this.#y) - this.#y;
    this.#timer = setInterval(() => this.#scrollAtEdge(), SCROLL_INTERVAL_MS);
    for (const [index, row] of rows.entries()) row.dataset.drag = index === from ? "row" : "aside";
  }

  get ended(): AbortSignal {
    return this.#controller.signal;
  }

  get #scrollOffset(): number {
    return this.#options.scroller.scrollTop * this.#scrollScale;
  }

  #storePointerPosition({ clientX, clientY }: Pointer): void {
    this.#x = clientX / this.#pointerScale;
    this.#y = clientY / this.#pointerScale;
  }

  moveTo(pointer: Pointer): void {
    this.#storePointerPosition(pointer);
    this.#moveRows();
  }

  #moveRows(): void {
    this.#destination = this.#findDropDestination();
    const { from, target } = this.#options;
    const isOverTarget = this.#destination === "target";
    if (target) target.dataset.drag = isOverTarget ? "over" : "possible";
    const { height = 0 } = this.#positions[from] ?? {};
    for (const [index, { row }] of this.#positions.entries()) {
      const shift =
        index === from
          ? this.#getDraggedRowOffset(isOverTarget)
          : this.#getShiftDirection(index) * height;
      row.style.translate = `0 ${shift / this.#rowScale}px`;
      if (index === from) row.dataset.drag = isOverTarget ? "landing" : "row";
    }
  }

  /** Returns how far the dragged row is from its original position. */
  #getDraggedRowOffset(isOverTarget: boolean): number {
    const { from, target } = this.#options;
    if (this.#isFarFromList()) return 0;
    const { height = 0, top = 0 } = this.#positions[from] ?? {};
    const slot = isOverTarget && target?.querySelector(".drop-slot")?.getBoundingClientRect();
    if (slot) return (slot.top + slot.bottom - height) / 2 + this.#scrollOffset - top;
    const last = this.#positions.at(-1) ?? { top, height };
    // If the row went further down, the list would become longer, and scroll forever.
    const lowest = last.top + last.height - height - top;
    return Math.min(this.#y + this.#grabOffset + this.#scrollOffset - top, lowest);
  }

  /** Ends the drag, and removes the styles of all rows. Returns where the row was dropped. */
  end(): DropDestination {
    clearInterval(this.#timer);
    this.#controller.abort();
    for (const { row } of this.#positions) {
      row.style.removeProperty("translate");
      delete row.dataset.drag;
    }
    delete this.#options.target?.dataset.drag;
    return this.#destination;
  }

  #isFarFromList(): boolean {
    const { left, right, top, bottom } = this.#options.scroller.getBoundingClientRect();
    const isBeside = this.#x < left - MAX_DISTANCE_PX || this.#x > right + MAX_DISTANCE_PX;
    return isBeside || this.#y < top - MAX_DISTANCE_PX || this.#y > bottom + MAX_DISTANCE_PX;
  }

  /** Returns where the row would be dropped now. Another row makes room if enough of it is covered. */
  #findDropDestination(): DropDestination {
    const { canReorder, from, target } = this.#options;
    if (this.#isFarFromList()) return from;
    const box = target?.getBoundingClientRect();
    if (box && this.#y >= box.top && this.#y <= box.bottom) return "target";
    if (!canReorder) return from;
    const top = this.#y + this.#grabOffset + this.#scrollOffset;
    const bottom = top + (this.#positions[from]?.height ?? 0);
    const isCovered = ({ top: start, height }: RowPosition, index: number) =>
      index < from
        ? top < start + height * (1 - MIN_COVERED_SHARE)
        : bottom > start + height * MIN_COVERED_SHARE;
    const before = this.#positions.slice(0, from).filter(isCovered).length;
    const after = this.#positions.filter(
      (position, index) => index > from && isCovered(position, index),
    ).length;
    return from - before + after;
  }

  #getShiftDirection(index: number): -1 | 0 | 1 {
    const { from } = this.#options;
    if (typeof this.#destination !== "number") return 0;
    if (index > from && index <= this.#destination) return -1;
    return index < from && index >= this.#destination ? 1 : 0;
  }

  #scrollAtEdge(): void {
    const { scroller, target } = this.#options;
    const list = scroller.getBoundingClientRect();
    // The drop target covers the top of the list, so the visible rows start below it.
    const upper = target?.getBoundingClientRect().bottom ?? list.top;
    if (this.#destination === "target" || this.#isFarFromList()) return;
    if (this.#y >= list.bottom - SCROLL_ZONE_PX) scroller.scrollTop += SCROLL_STEP_PX;
    else if (this.#y <= upper + SCROLL_ZONE_PX) scroller.scrollTop -= SCROLL_STEP_PX;
    else return;
    this.#moveRows();
  }
}
