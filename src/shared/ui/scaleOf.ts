/** How much larger than its own pixels an element is drawn: pages scale dashboards to fill a wall. */
export function scaleOf(element: Element): number {
  const { width } = element.getBoundingClientRect();
  return (element instanceof HTMLElement && width / element.offsetWidth) || 1;
}

/** Where a pointer is among the places that an element tells. */
export function findPointer(
  { clientX, clientY }: Pick<MouseEvent, "clientX" | "clientY">,
  element: Element,
): readonly [x: number, y: number] {
  const zoom = untoldZoomOf(element);
  return [clientX / zoom, clientY / zoom];
}

/**
 * How much larger than the places that an element tells those of a pointer are: Safari, and Chromium before
 * 128, leave out there what a page has enlarged by `zoom`.
 */
export function untoldZoomOf(element: Element): number {
  if (Reflect.has(element, "currentCSSZoom")) return 1;
  let zoom = 1;
  for (let around: Element | null = element; around; around = around.parentElement) {
    zoom *= Number(getComputedStyle(around).zoom) || 1;
  }
  return zoom;
}
