import { type RefObject, useLayoutEffect } from "react";
import { isPageZoomed } from "../input/zoomedPage.ts";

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
  return {
    top: isPageZoomed() ? 0 : offsetTop,
    width: Math.round(width * scale),
    height: height * scale,
  };
}

/** A keyboard takes more of the screen than this. The bar that tablets show beside a real one is lower. */
const KEYBOARD_SHARE = 0.2;

export function hasKeyboardOnScreen(): boolean {
  return seenPart().height < innerHeight * (1 - KEYBOARD_SHARE);
}

/**
 * Tells when that part changes, until the returned function is called. While somebody has zoomed in,
 * it stays as it is: the view reaches all of the page, and what is looked at must not move away.
 */
export function followSeenPart(update: () => void): () => void {
  const follow = () => {
    if (!isPageZoomed()) update();
  };
  visualViewport?.addEventListener("resize", follow);
  visualViewport?.addEventListener("scroll", follow);
  return () => {
    visualViewport?.removeEventListener("resize", follow);
    visualViewport?.removeEventListener("scroll", follow);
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
      // on a page that is hardly zoomed the height only differs by rounding.
      const isCovered = height < Math.min(lastHeight, element.clientHeight) - 1;
      const { activeElement } = document;
      if (isCovered && element.contains(activeElement)) {
        activeElement?.scrollIntoView({ block: "nearest" });
      }
      lastHeight = height;
    };
    update();
    const endFollowing = followSeenPart(update);
    // The device was turned.
    addEventListener("resize", update);
    return () => {
      endFollowing();
      removeEventListener("resize", update);
    };
  }, [layer]);
}
