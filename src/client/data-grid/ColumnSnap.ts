import type { DataGridLayout } from "./layout.ts";

/**
 * Scrolls a grid to the edge of the nearest column after a drag. Otherwise, a figure that is cut off could be
 * misread. CSS scroll snapping isn't used, because it would also scroll the grid when its columns change.
 */
export class ColumnSnap {
  readonly #readLayout: () => DataGridLayout;
  #scroller: HTMLElement | undefined;
  #scrollLeftAtTouchStart: number | undefined;
  #isTouched = false;

  constructor(readLayout: () => DataGridLayout) {
    this.#readLayout = readLayout;
  }

  /**
   * Observes touches on the scroller until the signal aborts. Calls `onTouchEnd` when the last finger is
   * lifted.
   */
  attach(scroller: HTMLElement, onTouchEnd: () => void, signal: AbortSignal): void {
    this.#scroller = scroller;
    const options = { passive: true, signal };
    const begin = () => {
      this.#scrollLeftAtTouchStart = scroller.scrollLeft;
      this.#isTouched = true;
    };
    const end = ({ touches }: TouchEvent) => {
      this.#isTouched = touches.length > 0;
      if (!this.#isTouched) onTouchEnd();
    };
    scroller.addEventListener("touchstart", begin, options);
    scroller.addEventListener("touchend", end, options);
    scroller.addEventListener("touchcancel", end, options);
  }

  /** Call when the grid has stopped scrolling. Does nothing while a finger still touches it. */
  snapToColumn(): void {
    const scroller = this.#scroller;
    if (!scroller || this.#isTouched) return;
    const isMoved =
      this.#scrollLeftAtTouchStart !== undefined &&
      this.#scrollLeftAtTouchStart !== scroller.scrollLeft;
    this.#scrollLeftAtTouchStart = undefined;
    const left = isMoved ? findSnapPosition(scroller, this.#readLayout()) : undefined;
    if (left !== undefined) scroller.scrollTo({ left, behavior: "smooth" });
  }
}

/**
 * Returns the scroll position at the nearer edge of the column that is cut off, or undefined if there is
 * none.
 */
function findSnapPosition(
  { scrollLeft, scrollWidth, clientWidth }: Element,
  { main, leadWidth, stuckWidth }: DataGridLayout,
): number | undefined {
  const visibleLeft = scrollLeft - (leadWidth - stuckWidth);
  const cutOffColumn = main.columns.find(
    ({ left, width }) => left < visibleLeft && visibleLeft < left + width,
  );
  const isAtEnd = scrollLeft + clientWidth >= scrollWidth - 1;
  // A column that is wider than the screen can only be read if the user can stop in its middle.
  if (!cutOffColumn || isAtEnd || cutOffColumn.width > clientWidth - stuckWidth) return undefined;
  const isMostlyHidden = visibleLeft - cutOffColumn.left > cutOffColumn.width / 2;
  return scrollLeft - visibleLeft + cutOffColumn.left + (isMostlyHidden ? cutOffColumn.width : 0);
}
