import type { DataGridLayout } from "./layout.ts";

/**
 * Half a figure behind the names reads as another one, so what a finger has scrolled sideways comes
 * to rest with a whole column there. The browser's own snapping would also move grids whose columns
 * change. Ends with the signal.
 */
export function settleColumns(
  scroller: HTMLElement,
  readLayout: () => DataGridLayout,
  signal: AbortSignal,
): void {
  let start: number | undefined;
  const begin = ({ pointerType }: PointerEvent) => {
    start = pointerType === "touch" ? scroller.scrollLeft : undefined;
  };
  const settle = () => {
    const isMoved = start !== undefined && start !== scroller.scrollLeft;
    start = undefined;
    const left = isMoved ? findRest(scroller, readLayout()) : undefined;
    if (left !== undefined) scroller.scrollTo({ left, behavior: "smooth" });
  };
  scroller.addEventListener("pointerdown", begin, { signal });
  scroller.addEventListener("scrollend", settle, { signal });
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
