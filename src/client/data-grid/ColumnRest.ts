import type { DataGridLayout } from "./layout.ts";

/**
 * Half a figure reads as another one. So what a finger has scrolled sideways comes to rest with a
 * whole column behind the names. The browser's own snapping would also move grids whose columns change.
 */
export class ColumnRest {
  readonly #readLayout: () => DataGridLayout;
  #scroller: HTMLElement | undefined;
  /** Where the last finger has begun. */
  #start: number | undefined;
  #isHeld = false;

  constructor(readLayout: () => DataGridLayout) {
    this.#readLayout = readLayout;
  }

  /** Follows the fingers on a scroller until the signal. `onLeft` hears when the last one is gone. */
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

  /** The grid has stopped. A finger that holds it may still go on. */
  settle(): void {
    const scroller = this.#scroller;
    if (!scroller || this.#isHeld) return;
    const isMoved = this.#start !== undefined && this.#start !== scroller.scrollLeft;
    this.#start = undefined;
    const left = isMoved ? findRest(scroller, this.#readLayout()) : undefined;
    if (left !== undefined) scroller.scrollTo({ left, behavior: "smooth" });
  }
}

/** The nearer side of the column that is cut off; undefined where all is well as it is. */
function findRest(
  { scrollLeft, scrollWidth, clientWidth }: Element,
  { main, leadWidth, stuckWidth }: DataGridLayout,
): number | undefined {
  const at = scrollLeft - (leadWidth - stuckWidth);
  const cut = main.columns.find(({ left, width }) => left < at && at < left + width);
  const isAtEnd = scrollLeft + clientWidth >= scrollWidth - 1;
  // A column that is wider than the view has to be read in steps.
  if (!cut || isAtEnd || cut.width > clientWidth - stuckWidth) return undefined;
  const isPast = at - cut.left > cut.width / 2;
  return scrollLeft - at + cut.left + (isPast ? cut.width : 0);
}
