import { type RefObject, useLayoutEffect } from "react";

/**
 * What an on-screen keyboard leaves free. For it, phones push the page up, so that its field is seen.
 * Where somebody zooms in, all of the page counts. Safari's `innerWidth` is then only what is on show.
 */
export function seenPart() {
  const { width, height, offsetTop, scale } = visualViewport ?? {
    width: innerWidth,
    height: innerHeight,
    offsetTop: 0,
    scale: 1,
  };
  const isZoomed = scale > 1.01;
  return {
    top: isZoomed ? 0 : offsetTop,
    width: Math.round(width * scale),
    height: height * scale,
  };
}

/** Keeps a layer's styles informed of that part, as `--seen-top` and `--seen-height`. */
export function useSeenPart(layer: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    let lastHeight = 0;
    const update = () => {
      const { top, height } = seenPart();
      const { current: element } = layer;
      if (!element) return;
      element.style.setProperty("--seen-top", `${top}px`);
      element.style.setProperty("--seen-height", `${height}px`);
      // What is typed in may lie below the part that a keyboard leaves. A turned device has none, and
      // on a zoomed page the height only differs by rounding.
      const isCovered = height < Math.min(lastHeight, element.clientHeight) - 1;
      const { activeElement } = document;
      if (isCovered && element.contains(activeElement)) {
        activeElement?.scrollIntoView({ block: "nearest" });
      }
      lastHeight = height;
    };
    update();
    visualViewport?.addEventListener("resize", update);
    visualViewport?.addEventListener("scroll", update);
    return () => {
      visualViewport?.removeEventListener("resize", update);
      visualViewport?.removeEventListener("scroll", update);
    };
  }, [layer]);
}
