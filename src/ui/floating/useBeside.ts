import { type RefObject, useLayoutEffect } from "react";
import { type Alignment, place } from "./place.ts";

/** Keeps a fixed element beside its target, also when the screen turns or the content grows. */
export function useBeside(
  layer: RefObject<HTMLElement | null>,
  target: Element | null | undefined,
  alignment: Alignment,
): void {
  useLayoutEffect(() => {
    const element = layer.current;
    if (!element || !target) return;

    const update = () => {
      const size = { width: element.offsetWidth, height: element.offsetHeight };
      const screen = { width: innerWidth, height: innerHeight };
      const { left, top } = place(size, target.getBoundingClientRect(), screen, alignment);
      element.style.left = `${left}px`;
      element.style.top = `${top}px`;
    };
    update();

    const observer = new ResizeObserver(update);
    observer.observe(element);
    addEventListener("resize", update);
    return () => {
      observer.disconnect();
      removeEventListener("resize", update);
    };
  }, [layer, target, alignment]);
}
