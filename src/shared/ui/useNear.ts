import { type RefCallback, useCallback, useState } from "react";

type Near = readonly [place: RefCallback<Element>, isNear: boolean];

/** Tells whether an element is within one screen of what can be seen. */
export function useNear(): Near {
  const [isNear, setNear] = useState(false);
  const place = useCallback((element: Element | null) => {
    if (!element) return;
    const observer = new IntersectionObserver(
      (entries) => setNear(entries.at(-1)?.isIntersecting === true),
      // The margin lies around the root alone, and would else be cut off by the scroller.
      { root: scrollerAround(element), rootMargin: "100% 0px" },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [place, isNear];
}

/**
 * Tells when an element has first been so near, or is wanted all the same. Until then, what is costly to
 * draw can leave its place empty.
 */
export function useOnceNear(isWanted: boolean): Near {
  const [place, isNear] = useNear();
  const [isDrawn, setDrawn] = useState(isWanted);
  if ((isNear || isWanted) && !isDrawn) setDrawn(true);
  return [place, isDrawn];
}

function scrollerAround(element: Element): Element | null {
  const { parentElement } = element;
  if (!parentElement || /auto|scroll/.test(getComputedStyle(parentElement).overflowY)) {
    return parentElement;
  }
  return scrollerAround(parentElement);
}
