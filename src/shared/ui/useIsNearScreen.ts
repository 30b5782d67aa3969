import { type RefCallback, useCallback, useState } from "react";

type ScreenNearness = readonly [ref: RefCallback<Element>, isNear: boolean];

/** Returns a ref for an element, and whether the element is visible or less than one screen away. */
export function useIsNearScreen(): ScreenNearness {
  const [isNear, setNear] = useState(false);
  const ref = useCallback((element: Element | null) => {
    if (!element) return;
    const observer = new IntersectionObserver(
      (entries) => setNear(entries.at(-1)?.isIntersecting === true),
      // `rootMargin` only extends the `root` element. If that were the page, the scrolling element would cut
      // off the margin.
      { root: findScrollParent(element), rootMargin: "100% 0px" },
    );
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [ref, isNear];
}

/**
 * Like `useIsNearScreen`, but stays true once the element has been near. Until then, contents that are slow
 * to draw can be left out. With `isDrawnAtOnce`, it is true from the start.
 */
export function useWasNearScreen(isDrawnAtOnce: boolean): ScreenNearness {
  const [ref, isNear] = useIsNearScreen();
  const [wasNear, setWasNear] = useState(isDrawnAtOnce);
  if ((isNear || isDrawnAtOnce) && !wasNear) setWasNear(true);
  return [ref, wasNear];
}

function findScrollParent(element: Element): Element | null {
  const { parentElement } = element;
  if (!parentElement || /auto|scroll/.test(getComputedStyle(parentElement).overflowY)) {
    return parentElement;
  }
  return findScrollParent(parentElement);
}
