/** How much larger than its own pixels an element is drawn: pages scale dashboards to fill a wall. */
export function scaleOf(element: Element): number {
  const { width } = element.getBoundingClientRect();
  return (element instanceof HTMLElement && width / element.offsetWidth) || 1;
}
