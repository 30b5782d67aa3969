import { type RefObject, useEffect } from "react";
import type { HeldCell } from "./HeldCell.ts";

/**
 * Keeps the page from scrolling along with a finger that drags. The browser asks only those who
 * listened before the finger came, and scrolls less smoothly for them: a fixed grid does not listen.
 */
export function useTouchGuard(
  grid: RefObject<HTMLElement | null>,
  held: RefObject<HeldCell | undefined>,
  isFixed: boolean,
): void {
  useEffect(() => {
    if (!grid.current || isFixed) return;
    const ended = new AbortController();
    const guard = (event: TouchEvent) => {
      if (held.current && !held.current.isOver && event.cancelable) event.preventDefault();
    };
    grid.current.addEventListener("touchmove", guard, { passive: false, signal: ended.signal });
    return () => ended.abort();
  }, [grid, held, isFixed]);
}
