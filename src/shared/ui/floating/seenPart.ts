import { type RefObject, useLayoutEffect } from "react";

/** What an on-screen keyboard leaves free. For it, phones push the page up, so that its field is seen. */
export function seenPart() {
  const { height, offsetTop, scale } = visualViewport ?? {
    height: innerHeight,
    offsetTop: 0,
    scale: 1,
  };
  const isZoomed = scale > 1.01;
  return { top: isZoomed ? 0 : offsetTop, width: innerWidth, height: height * scale };
}

/** Keeps a layer's styles informed of that part, as `--seen-top` and `--seen-height`. */
export function useSeenPart(layer: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const update = () => {
      const { top, height } = seenPart();
      layer.current?.style.setProperty("--seen-top", `${top}px`);
      layer.current?.style.setProperty("--seen-height", `${height}px`);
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
