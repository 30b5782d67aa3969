import { type RefCallback, useCallback } from "react";

/** Tells whether all that an element's scroller holds is longer than the scroller. */
export function useOverflow(onChange: (isOverflowing: boolean) => void): RefCallback<HTMLElement> {
  return useCallback(
    (element) => {
      const scroller = element?.parentElement;
      if (!element || !scroller) return;
      const observer = new ResizeObserver(() => {
        // Out of sight it has no height.
        if (scroller.clientHeight > 0) onChange(scroller.scrollHeight > scroller.clientHeight);
      });
      observer.observe(element);
      observer.observe(scroller);
      return () => observer.disconnect();
    },
    [onChange],
  );
}
