import { type RefObject, useEffect } from "react";
import type { HeldCell } from "./HeldCell.ts";

/**
 * Prevents the page from scrolling while a finger drags a cell. The listener must exist before the finger
 * touches the cell, because Safari ignores the `preventDefault` of later ones. It makes scrolling less
 * smooth, so grids without movable cells don't have it.
 */
export function usePreventTouchScroll(
  grid: RefObject<HTMLElement | null>,
  held: RefObject<HeldCell | undefined>,
  isDisabled: boolean,
): void {
  useEffect(() => {
    if (!grid.current || isDisabled) return;
    const ended = new AbortController();
    const preventScroll = (event: TouchEvent) => {
      if (held.current && !held.current.hasEnded && event.cancelable) event.preventDefault();
    };
    grid.current.addEventListener("touchmove", preventScroll, {
      passive: false,
      signal: ended.signal,
    });
    return () => ended.abort();
  }, [grid, held, isDisabled]);
}
