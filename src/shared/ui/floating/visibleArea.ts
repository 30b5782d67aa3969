import { type RefObject, useLayoutEffect } from "react";
import { isPageZoomed } from "../input/zoomedPage.ts";

/**
 * Returns the part of the page that an on-screen keyboard leaves visible. Phones also push the page up for
 * the keyboard, so that the field stays visible. If the user has zoomed in, returns the whole page. In
 * Safari, `innerWidth` would then be only the visible part.
 */
export function getVisibleArea() {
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

/**
 * A keyboard takes a larger share of the screen than this. The bar that tablets show with a real keyboard is
 * lower.
 */
const KEYBOARD_SHARE = 0.2;

export function isOnScreenKeyboardOpen(): boolean {
  return getVisibleArea().height < innerHeight * (1 - KEYBOARD_SHARE);
}

/**
 * Calls `update` when an on-screen keyboard changes the visible part of the page, until the returned function
 * is called. While the user has zoomed in, nothing is updated, so that what they see doesn't move away.
 */
export function watchVisibleArea(update: () => void): () => void {
  const updateUnlessZoomed = () => {
    if (!isPageZoomed()) update();
  };
  visualViewport?.addEventListener("resize", updateUnlessZoomed);
  visualViewport?.addEventListener("scroll", updateUnlessZoomed);
  return () => {
    visualViewport?.removeEventListener("resize", updateUnlessZoomed);
    visualViewport?.removeEventListener("scroll", updateUnlessZoomed);
  };
}

/**
 * Sets `--seen-top` and `--seen-height` of a layer to the part of the screen that an on-screen keyboard
 * leaves visible.
 */
export function useVisibleAreaStyles(layer: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    let lastHeight = 0;
    const update = () => {
      const { top, height } = getVisibleArea();
      const { current: element } = layer;
      if (!element) return;
      element.style.setProperty("--seen-top", `${top}px`);
      element.style.setProperty("--seen-height", `${height}px`);
      // If the visible part is lower than before, a keyboard may cover the field in which the user types. If
      // the device was rotated instead, the layer itself is lower, too. The pixel is for rounding errors on a
      // slightly zoomed page.
      const isFieldCovered = height < Math.min(lastHeight, element.clientHeight) - 1;
      const { activeElement } = document;
      if (isFieldCovered && element.contains(activeElement)) {
        activeElement?.scrollIntoView({ block: "nearest" });
      }
      lastHeight = height;
    };
    update();
    const stopWatching = watchVisibleArea(update);
    // The visible area also changes when the device is rotated.
    addEventListener("resize", update);
    return () => {
      stopWatching();
      removeEventListener("resize", update);
    };
  }, [layer]);
}
