import { type RefObject, useLayoutEffect } from "react";
import {
  type Alignment,
  type Box,
  chooseSide,
  getLayerPosition,
  type Side,
} from "./layerPosition.ts";
import { getVisibleArea, watchVisibleArea } from "./visibleArea.ts";

/** What a layer opens beside: an element, or a point or an area of the screen. */
export type Target =
  | Element
  | { readonly x: number; readonly y: number; readonly width?: number; readonly height?: number };

/** The radius of the mark around a tapped point. The layer must not cover it. */
const POINT_RADIUS_PX = 8;
/**
 * After the window has changed its size, grids need up to this time to change their width and move their
 * cells.
 */
const LAYOUT_DELAY_MS = 1000;

/**
 * Keeps a layer beside its target, on the side on which it opened, even if its content grows. Sets `--room`
 * to the largest possible height.
 */
export function usePositionBeside(
  layer: RefObject<HTMLElement | null>,
  target: Target | null | undefined,
  alignment: Alignment,
): void {
  useLayoutEffect(() => {
    const element = layer.current;
    if (!element || !target) return;
    let targetBox = getTargetBox(target);
    let screen = getVisibleArea();
    let side: Side | undefined;

    const update = () => {
      const size = getLayerSize(element);
      // The layer has no size until the dialog around it opens.
      if (size.width === 0) return;
      const { x, y, width, height } = targetBox;
      const visibleBox = { x, y: y - screen.top, width, height };
      const isSideNew = !side;
      side ??= chooseSide(size, visibleBox, screen, alignment);
      const { left, top, maxHeight } = getLayerPosition(size, visibleBox, screen, side);
      const zoom = getZoom(element);
      element.style.left = `${left / zoom}px`;
      element.style.top = `${(screen.top + top) / zoom}px`;
      element.style.setProperty("--room", `${maxHeight / zoom}px`);
      // On a zoomed page, the browser has scrolled to the position that the layer had when it got the focus.
      // Scroll to the new position.
      if (isSideNew) element.scrollIntoView({ block: "nearest", inline: "nearest" });
    };
    const updateScreen = () => {
      screen = getVisibleArea();
      update();
    };
    const repositionLayer = () => {
      if (!(target instanceof Element) || target.isConnected) targetBox = getTargetBox(target);
      element.style.removeProperty("--room");
      side = undefined;
      updateScreen();
    };
    let resizedAt = Number.NEGATIVE_INFINITY;
    const onResize = () => {
      resizedAt = performance.now();
      repositionLayer();
    };
    /**
     * Moves the layer only if the window was resized shortly before. At other times, the user may be about to
     * tap it.
     */
    const repositionAfterResize = () => {
      if (performance.now() - resizedAt < LAYOUT_DELAY_MS) repositionLayer();
    };
    update();

    const observer = new ResizeObserver(update);
    observer.observe(element);
    const ancestorObserver = new ResizeObserver(repositionAfterResize);
    for (const ancestor of listAncestors(target)) ancestorObserver.observe(ancestor);
    addEventListener("resize", onResize);
    const stopWatching = watchVisibleArea(updateScreen);
    return () => {
      observer.disconnect();
      ancestorObserver.disconnect();
      removeEventListener("resize", onResize);
      stopWatching();
    };
  }, [layer, target, alignment]);
}

function listAncestors(target: Target): readonly Element[] {
  const parent = target instanceof Element ? target.parentElement : null;
  return parent ? [parent, ...listAncestors(parent)] : [];
}

/** Returns the factor by which the page enlarges the element. */
const getZoom = (element: Element) => element.currentCSSZoom ?? 1;

/** Returns the size on the screen, without the effect of animations. */
function getLayerSize(element: HTMLElement) {
  const zoom = getZoom(element);
  return { width: element.offsetWidth * zoom, height: element.offsetHeight * zoom };
}

function getTargetBox(target: Target): Box {
  if (target instanceof Element) return target.getBoundingClientRect();
  const { x, y, width, height } = target;
  if (width !== undefined && height !== undefined) return { x, y, width, height };
  const diameter = 2 * POINT_RADIUS_PX;
  return { x: x - POINT_RADIUS_PX, y: y - POINT_RADIUS_PX, width: diameter, height: diameter };
}
