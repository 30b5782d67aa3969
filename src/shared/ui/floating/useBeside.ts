import { type RefObject, useLayoutEffect } from "react";
import { type Alignment, type Box, chooseSide, place, type Side } from "./place.ts";
import { followSeenPart, seenPart } from "./seenPart.ts";

/** What a layer opens beside: an element, a point of the screen, or a part of it. */
export type Target =
  | Element
  | { readonly x: number; readonly y: number; readonly width?: number; readonly height?: number };

/** How far the mark around a tapped point reaches. It stays in view. */
const POINT_REACH_PX = 8;
/** So long after the window, grids take another width and move what stands on them. */
const SETTLING_MS = 1000;

/**
 * Keeps a fixed element beside its target, on the side where it opened, also when its content
 * grows. How high it may be there stands in its property `--room`.
 */
export function useBeside(
  layer: RefObject<HTMLElement | null>,
  target: Target | null | undefined,
  alignment: Alignment,
): void {
  useLayoutEffect(() => {
    const element = layer.current;
    if (!element || !target) return;
    let box = boxOf(target);
    let screen = seenPart();
    let side: Side | undefined;

    const update = () => {
      const size = sizeOf(element);
      // The dialog around it opens only after it was drawn.
      if (size.width === 0) return;
      const { x, y, width, height } = box;
      const seenBox = { x, y: y - screen.top, width, height };
      const isNew = !side;
      side ??= chooseSide(size, seenBox, screen, alignment);
      const { left, top, room } = place(size, seenBox, screen, side);
      const zoom = zoomOf(element);
      element.style.left = `${left / zoom}px`;
      element.style.top = `${(screen.top + top) / zoom}px`;
      element.style.setProperty("--room", `${room / zoom}px`);
      // On a zoomed page, the browser has gone to where it stood when it got the focus.
      if (isNew) element.scrollIntoView({ block: "nearest", inline: "nearest" });
    };
    const updateScreen = () => {
      screen = seenPart();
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
    /** At other times, nothing may move that somebody is about to tap. */
    const follow = () => {
      if (performance.now() - resizedAt < SETTLING_MS) chooseAnew();
    };
    update();

    const observer = new ResizeObserver(update);
    observer.observe(element);
    const moves = new ResizeObserver(follow);
    for (const around of listAround(target)) moves.observe(around);
    addEventListener("resize", onResize);
    const endFollowing = followSeenPart(updateScreen);
    return () => {
      observer.disconnect();
      moves.disconnect();
      removeEventListener("resize", onResize);
      endFollowing();
    };
  }, [layer, target, alignment]);
}

function listAround(target: Target): readonly Element[] {
  const around = target instanceof Element ? target.parentElement : null;
  return around ? [around, ...listAround(around)] : [];
}

/** A style of the page may have zoomed the part of it in which a layer is drawn. */
const zoomOf = (element: Element) => element.currentCSSZoom ?? 1;

/** On the screen, but without what an animation makes of it. */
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
