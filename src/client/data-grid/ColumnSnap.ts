import type { DataGridLayout } from "./layout.ts";

/**
 * Scrolls a grid to the edge of the nearest column after a drag. Otherwise, a figure that is cut off could be
 * misread. CSS scroll snapping isn't used, because it would also scroll the grid when its columns change.
 */
export class ColumnSnap {
  readonly #readLayout: () => DataGridLayout;
  #scroller: HTMLElement | undefined;
  #start: number | undefined;
  #isHeld = false;

  constructor(readLayout: () => DataGridLayout) {
    this.#readLayout = readLayout;
  }

  /**
   * Observes touches on the scroller until the signal aborts. Calls `onTouchEnd` when the last finger is
   * lifted.
   */
  attach(scroller: HTMLElement, onLeft: () => void, signal: AbortSignal): void {
    this.#scroller = scroller;
    const options = { passive: true, signal };
    const begin = () => {
      this.#start = scroller.scrollLeft;
      this.#isHeld = true;
    };
    const end = ({ touches }: TouchEvent) => {
      this.#isHeld = touches.length > 0;
      if (!this.#isHeld) onLeft();
    };
    scroller.addEventListener("touchstart", begin, options);
    scroller.addEventListener("touchend", end, options);
    scroller.addEventListener("touchcancel", end, options);
  }

  /** Call when the grid has stopped scrolling. Does nothing while a finger still touches it. */
  snap(): void {
    const scroller = this.#scroller;
    if (!scroller || this.#isHeld) return;
    const isMoved = this.#start !== undefined && this.#start !== scroller.scrollLeft;
    this.#start = undefined;
    const left = isMoved ? findSnapPosition(scroller, this.#readLayout()) : undefined;
    if (left !== undefined) scroller.scrollTo({ left, behavior: "smooth" });
  }
}

/**
 * Returns the scroll position at the nearer edge of the column that is cut off. Returns undefined if no
 * column is.
 */
function findSnapPosition(
  { scrollLeft, scrollWidth, clientWidth }: Element,
  { main, leadWidth, stuckWidth }: DataGridLayout,
): number | undefined {
  const at = scrollLeft - (leadWidth - stuckWidth);
  const cut = main.columns.find(({ left, width }) => left < at && at < left + width);
  const isAtEnd = scrollLeft + clientWidth >= scrollWidth - 1;
  // A column that is wider than the screen can only be read if the user can stop in its middle.
  if (!cut || isAtEnd || cut.width > clientWidth - stuckWidth) return undefined;
  const isPast = at - cut.left > cut.width / 2;
  return scrollLeft - at + cut.left + (isPast ? cut.width : 0);
}
