/**
 * Returns 2 if the page shows an element at twice its size. Pages enlarge dashboards like this for very large
 * screens.
 */
export function getElementScale(element: Element): number {
  const { width } = element.getBoundingClientRect();
  return (element instanceof HTMLElement && width / element.offsetWidth) || 1;
}

/** Returns the position of the pointer in the coordinates of the element's `getBoundingClientRect`. */
export function getPointerPosition(
  { clientX, clientY }: Pick<MouseEvent, "clientX" | "clientY">,
  element: Element,
): readonly [x: number, y: number] {
  const zoom = getPointerScale(element);
  return [clientX / zoom, clientY / zoom];
}

/**
 * Returns the factor between the coordinates of pointer events and those of `getBoundingClientRect`. It is
 * usually 1. But in Safari, and in Chromium before 128, the latter ignores the CSS property `zoom`.
 */
export function getPointerScale(element: Element): number {
  if (Reflect.has(element, "currentCSSZoom")) return 1;
  let zoom = 1;
  for (let ancestor: Element | null = element; ancestor; ancestor = ancestor.parentElement) {
    zoom *= Number(getComputedStyle(ancestor).zoom) || 1;
  }
  return zoom;
}
