import { type RefCallback, useCallback, useState } from "react";

/**
 * Tells when an element has first come within one screen of what can be seen, or is wanted all the
 * same. Until then, what is costly to draw can leave its place empty.
 */
export function useOnceNear(
  isWanted = false,
): readonly [place: RefCallback<Element>, isNear: boolean] {
  const [isNear, setNear] = useState(isWanted);
  if (isWanted && !isNear) setNear(true);
  const place = useCallback((element: Element | null) => {
    if (!element) return;
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
        observer.disconnect();
        setNear(true);
      },
      // The margin lies around the root alone, and would else be cut off by the scroller.
      { root: scrollerAround(element), rootMargin: "100% 0px" },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [place, isNear];
}

function scrollerAround(element: Element): Element | null {
  const { parentElement } = element;
  if (!parentElement || /auto|scroll/.test(getComputedStyle(parentElement).overflowY)) {
    return parentElement;
  }
  return scrollerAround(parentElement);
}
