import { getPointerScale } from "../../../shared/ui/elementScale.ts";
import { TAB_STOP_SELECTOR } from "../../../shared/ui/focus.ts";

/** Whether a click was on a message or mask that covers this part of the grid. */
export function isClickOnCover(
  { clientX, clientY }: MouseEvent,
  part: Element,
  grid: Element,
): boolean {
  const cover = findElementOnTopOf(part);
  if (!cover || cover.contains(part) || grid.contains(cover)) return false;
  return document.elementsFromPoint(clientX, clientY).includes(cover);
}

/** Returns the topmost element at the centre of this one. */
export function findElementOnTopOf(element: Element): Element | null {
  const { left, top, width, height } = pointerBoxOf(element);
  return document.elementFromPoint(left + width / 2, top + height / 2);
}

/**
 * Returns the position and size of an element in the coordinates of pointer events. If a page is zoomed, some
 * browsers use others for `getBoundingClientRect`.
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
  // On pages that are read from right to left, the scrollbar is at the left edge.
  return offsetX < 0 || offsetX > clientWidth || offsetY > clientHeight;
}

/**
 * Returns the element of the grid that the user has clicked through a mask. Host pages cover a widget with
 * such a mask while it is loading.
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
 * Whether the element is the mask of a loading grid. Unlike a window over the grid, a mask contains nothing
 * to click. Unlike the mask of a message, it doesn't cover the whole page.
 */
function isMaskOf(mask: Element, grid: Element): boolean {
  const page = new DOMRect(0, 0, innerWidth, innerHeight);
  const hasUse = mask.matches(TAB_STOP_SELECTOR) || mask.querySelector(TAB_STOP_SELECTOR) !== null;
  return !hasUse && covers(mask, pointerBoxOf(grid)) && !covers(mask, page);
}

/** Allows a difference of one pixel, because boxes may end between two pixels. */
function covers(element: Element, { left, top, right, bottom }: DOMRect): boolean {
  const box = pointerBoxOf(element);
  const isWide = box.left < left + 1 && box.right > right - 1;
  return isWide && box.top < top + 1 && box.bottom > bottom - 1;
}
