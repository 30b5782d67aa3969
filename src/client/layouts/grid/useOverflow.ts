import { type RefCallback, useCallback } from "react";
import type { PageScroll } from "../PanMode.ts";

/** Within this distance of its end a page has arrived there: positions are not always whole. */
const TOLERANCE_PX = 2;

/**
 * Tells how far an element's scroller has got with all that it holds. What scrolls inside and has left
 * its start is marked by `data-moved`, so that the way back stays open.
 */
export function useOverflow(onChange: (scroll: PageScroll) => void): RefCallback<HTMLElement> {
  return useCallback(
    (element) => {
      const scroller = element?.parentElement;
      if (!element || !scroller) return;
      const measure = () => {
        const { clientHeight, scrollHeight, scrollTop } = scroller;
        // Out of sight it has no height.
        if (clientHeight === 0) return;
        const isAtEnd = scrollTop + clientHeight > scrollHeight - TOLERANCE_PX;
        onChange({ isOverflowing: scrollHeight > clientHeight, isAtEnd });
      };
      const onScroll = ({ target }: Event) => {
        if (target === scroller) measure();
        else if (target instanceof Element)
          target.toggleAttribute("data-moved", target.scrollTop > 0);
      };
      const observer = new ResizeObserver(measure);
      observer.observe(element);
      observer.observe(scroller);
      scroller.addEventListener("scroll", onScroll, { capture: true, passive: true });
      return () => {
        observer.disconnect();
        scroller.removeEventListener("scroll", onScroll, { capture: true });
      };
    },
    [onChange],
  );
}
