/** Whether a press was on a message or a mask that lies over this part of the grid. */
export function isOnCover({ clientX, clientY }: MouseEvent, part: Element, grid: Element): boolean {
  const cover = findTop(part);
  if (!cover || cover.contains(part) || grid.contains(cover)) return false;
  return document.elementsFromPoint(clientX, clientY).includes(cover);
}

/** What is to be seen in the middle of an element. */
export function findTop(element: Element): Element | null {
  const { left, top, width, height } = element.getBoundingClientRect();
  return document.elementFromPoint(left + width / 2, top + height / 2);
}

export function isOnScrollbar(
  { offsetX, offsetY }: MouseEvent,
  { clientWidth, clientHeight }: Element,
): boolean {
  // On pages that are read from right to left, it is at the left edge.
  return offsetX < 0 || offsetX > clientWidth || offsetY > clientHeight;
}
