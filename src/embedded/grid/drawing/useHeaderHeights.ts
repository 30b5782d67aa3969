import { type RefObject, useLayoutEffect, useState } from "react";
import type { GridWidget } from "../GridWidget.ts";
import { updateGridHeaderHeights } from "./updateGridHeaderHeights.ts";

/** How high each row of headers is. While a column is being resized, they stay as they were. */
export function useHeaderHeights(
  { columns, sort }: GridWidget,
  scroller: RefObject<HTMLElement | null>,
): readonly number[] {
  const [heights, setHeights] = useState<readonly number[]>([25]);
  const { bands, depth, resized } = columns;
  // biome-ignore lint/correctness/useExhaustiveDependencies: texts wrap anew in columns of other widths.
  useLayoutEffect(() => {
    const { current: element } = scroller;
    if (!element || resized) return;
    const measure = () => {
      const measured = updateGridHeaderHeights(element, depth);
      setHeights((known) => (known.join() === measured.join() ? known : measured));
    };
    measure();
    // Out of sight nothing has a height, and in the font that arrives, texts wrap elsewhere.
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    document.fonts.addEventListener("loadingdone", measure);
    return () => {
      observer.disconnect();
      document.fonts.removeEventListener("loadingdone", measure);
    };
  }, [depth, bands, resized, sort]);
  return heights;
}
