import { type RefCallback, useCallback } from "react";
import type { PageScroll } from "../PanMode.ts";

/** Scroll positions can be fractions, so a page this close to its end counts as scrolled to the end. */
const TOLERANCE_PX = 2;

/**
 * Calls `onChange` when the element's parent is scrolled or has another size. Inner elements that the user
 * has scrolled get the attribute `data-moved`. They stay scrollable, so that the user can scroll them back.
 */
export function usePageScroll(onChange: (scroll: PageScroll) => void): RefCallback<HTMLElement> {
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
