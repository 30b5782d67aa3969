import { type RefCallback, useCallback } from "react";

/** Tells how much width an element has for its content, at first and whenever that changes. */
export function useWidth(onWidth: (width: number) => void): RefCallback<HTMLElement> {
  return useCallback(
    (element) => {
      if (!element) return;
      const observer = new ResizeObserver(([entry]) => {
        // Out of sight it has none.
        if (entry && entry.contentRect.width > 0) onWidth(entry.contentRect.width);
      });
      observer.observe(element);
      return () => observer.disconnect();
    },
    [onWidth],
  );
}
