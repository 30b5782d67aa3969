import { getPointerScale } from "../../../shared/ui/elementScale.ts";
import { TAB_STOP_SELECTOR } from "../../../shared/ui/focus.ts";

/** Whether the user has clicked on a message or mask that covers `part`, which is a part of the grid. */
export function isClickOnCover(
  { clientX, clientY }: MouseEvent,
  part: Element,
  grid: Element,
): boolean {
  const cover = findElementOnTopOf(part);
  if (!cover || cover.contains(part) || grid.contains(cover)) return false;
  return document.elementsFromPoint(clientX, clientY).includes(cover);
}

/** Returns the element that is visible at the centre of this one. It may be a message or mask over it. */
export function findElementOnTopOf(element: Element): Element | null {
  const { left, top, width, height } = pointerBoxOf(element);
  return document.elementFromPoint(left + width / 2, top + height / 2);
}

/**
 * Returns the position and size of an element in the coordinates of pointer events. On zoomed pages, those of
 * `getBoundingClientRect` are different in some browsers.
 */
function pointerBoxOf(element: Element): DOMRect {
  const { left, top, width, height } = element.getBoundingClientRect();
  const zoom = getPointerScale(element);
  return new DOMRect(left * zoom, top * zoom, width * zoom, height * zoom);
}

export function isOnScrollbar(
  { offsetX, offsetY }: MouseEvent,
  { clientWidth, clientHeight }: Element,
): boolean {
  // On pages that are read from right to left, the scrollbar is at the left edge, where `offsetX` is
  // negative.
  return offsetX < 0 || offsetX > clientWidth || offsetY > clientHeight;
}

/**
 * Host pages cover a widget with a mask while it is loading. If the user has clicked on this mask, returns
 * the element of the grid below it.
 */
export function findElementBelowMask(
  { clientX, clientY }: MouseEvent,
  grid: Element,
): Element | undefined {
  const pressed = document.elementsFromPoint(clientX, clientY);
  const index = pressed.findIndex((element) => grid.contains(element));
  const mask = pressed[index - 1];
  const isMasked = mask?.contains(pressed[0] ?? null) && isMaskOf(mask, grid);
  return isMasked ? pressed[index] : undefined;
}

/**
 * Whether the element is the mask of a loading grid. Other elements over the grid contain something to click,
 * or cover the whole page.
 */
function isMaskOf(mask: Element, grid: Element): boolean {
  const page = new DOMRect(0, 0, innerWidth, innerHeight);
  const hasUse = mask.matches(TAB_STOP_SELECTOR) || mask.querySelector(TAB_STOP_SELECTOR) !== null;
  return !hasUse && covers(mask, pointerBoxOf(grid)) && !covers(mask, page);
}

/**
 * Whether one element covers the area. Allows a difference of one pixel, because edges may be between two
 * pixels.
 */
function covers(element: Element, { left, top, right, bottom }: DOMRect): boolean {
  const box = pointerBoxOf(element);
  const isWide = box.left < left + 1 && box.right > right - 1;
  return isWide && box.top < top + 1 && box.bottom > bottom - 1;
}
