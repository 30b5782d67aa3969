import { type RefCallback, useCallback } from "react";
import type { PageScroll } from "../PanMode.ts";

/**
 * A page counts as scrolled to its end if it is this close to it, because scroll positions can be fractions.
 */
const TOLERANCE_PX = 2;

/**
 * Reports how far the scroller around an element is scrolled. Inner elements that have been scrolled get the
 * attribute `data-moved`, so that they can always be scrolled back.
 */
export function useOverflow(onChange: (scroll: PageScroll) => void): RefCallback<HTMLElement> {
  return useCallback(
    (element) => {
      const scroller = element?.parentElement;
      if (!element || !scroller) return;
      const measure = () => {
        const { clientHeight, scrollHeight, scrollTop } = scroller;
        // A hidden page has no height.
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
