import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import type { GridWidget } from "../GridWidget.ts";
import { measureHeaderHeights } from "./measureHeaderHeights.ts";

/**
 * Returns the height of each row of column headers. Doesn't measure them while the user is resizing a column.
 * In a layout effect, `areOutdated` tells whether the grid is about to be rendered again with other heights.
 */
export function useHeaderHeights(
  { columns, sort }: GridWidget,
  scroller: RefObject<HTMLElement | null>,
): { readonly heights: readonly number[]; areOutdated(): boolean } {
  const [heights, setHeights] = useState<readonly number[]>([25]);
  const latest = useRef(heights);
  const { sections, headerRowCount, resized } = columns;
  // biome-ignore lint/correctness/useExhaustiveDependencies: texts wrap differently when these change.
  useLayoutEffect(() => {
    const { current: element } = scroller;
    if (!element || resized) return;
    const measure = () => {
      const measured = measureHeaderHeights(element, headerRowCount);
      if (measured.join() === latest.current.join()) return;
      latest.current = measured;
      setHeights(measured);
    };
    measure();
    // Measure again when the grid becomes visible or its font has loaded.
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    document.fonts.addEventListener("loadingdone", measure);
    return () => {
      observer.disconnect();
      document.fonts.removeEventListener("loadingdone", measure);
    };
  }, [headerRowCount, sections, resized, sort]);
  return { heights, areOutdated: () => latest.current !== heights };
}
