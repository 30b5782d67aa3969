import { type RefObject, useLayoutEffect } from "react";
import { getVisibleArea, watchVisibleArea } from "./getVisibleArea.ts";
import { type Alignment, type Box, chooseSide, placeLayer, type Side } from "./placeLayer.ts";

/** What a layer opens beside: an element, or a point or an area of the screen. */
export type Target =
  | Element
  | { readonly x: number; readonly y: number; readonly width?: number; readonly height?: number };

/** The radius of the mark around a tapped point. The layer must not cover it. */
const POINT_REACH_PX = 8;
/**
 * After the window has changed its size, grids need up to this time to change their width and move their
 * cells.
 */
const SETTLING_MS = 1000;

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
    let box = boxOf(target);
    let screen = getVisibleArea();
    let side: Side | undefined;

    const update = () => {
      const size = sizeOf(element);
      // The layer has no size until the dialog around it opens.
      if (size.width === 0) return;
      const { x, y, width, height } = box;
      const seenBox = { x, y: y - screen.top, width, height };
      const isNew = !side;
      side ??= chooseSide(size, seenBox, screen, alignment);
      const { left, top, room } = placeLayer(size, seenBox, screen, side);
      const zoom = zoomOf(element);
      element.style.left = `${left / zoom}px`;
      element.style.top = `${(screen.top + top) / zoom}px`;
      element.style.setProperty("--room", `${room / zoom}px`);
      // On a zoomed page, the browser has scrolled to the position that the layer had when it got the focus.
      // Scroll to the new position.
      if (isNew) element.scrollIntoView({ block: "nearest", inline: "nearest" });
    };
    const updateScreen = () => {
      screen = getVisibleArea();
      update();
    };
    const chooseAnew = () => {
      if (!(target instanceof Element) || target.isConnected) box = boxOf(target);
      element.style.removeProperty("--room");
      side = undefined;
      updateScreen();
    };
    let resizedAt = Number.NEGATIVE_INFINITY;
    const onResize = () => {
      resizedAt = performance.now();
      chooseAnew();
    };
    /** Only moves the layer after the window was resized. At other times, the user may be about to tap it. */
    const follow = () => {
      if (performance.now() - resizedAt < SETTLING_MS) chooseAnew();
    };
    update();

    const observer = new ResizeObserver(update);
    observer.observe(element);
    const moves = new ResizeObserver(follow);
    for (const around of listAncestors(target)) moves.observe(around);
    addEventListener("resize", onResize);
    const endFollowing = watchVisibleArea(updateScreen);
    return () => {
      observer.disconnect();
      moves.disconnect();
      removeEventListener("resize", onResize);
      endFollowing();
    };
  }, [layer, target, alignment]);
}

function listAncestors(target: Target): readonly Element[] {
  const around = target instanceof Element ? target.parentElement : null;
  return around ? [around, ...listAncestors(around)] : [];
}

/** The page may enlarge the part that contains the layer. */
const zoomOf = (element: Element) => element.currentCSSZoom ?? 1;

/** Returns the size on the screen, without the effect of animations. */
function sizeOf(element: HTMLElement) {
  const zoom = zoomOf(element);
  return { width: element.offsetWidth * zoom, height: element.offsetHeight * zoom };
}

function boxOf(target: Target): Box {
  if (target instanceof Element) return target.getBoundingClientRect();
  const { x, y, width, height } = target;
  if (width !== undefined && height !== undefined) return { x, y, width, height };
  const reach = 2 * POINT_REACH_PX;
  return { x: x - POINT_REACH_PX, y: y - POINT_REACH_PX, width: reach, height: reach };
}
