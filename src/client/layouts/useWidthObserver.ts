import { type RefCallback, useCallback } from "react";

/** Calls `onWidth` with the width of the element's content, at the start and after each change. */
export function useWidthObserver(onWidth: (width: number) => void): RefCallback<HTMLElement> {
  return useCallback(
    (element) => {
      if (!element) return;
      const observer = new ResizeObserver(([entry]) => {
        // A hidden element has no width.
        if (entry && entry.contentRect.width > 0) onWidth(entry.contentRect.width);
      });
      observer.observe(element);
      return () => observer.disconnect();
    },
    [onWidth],
  );
}
