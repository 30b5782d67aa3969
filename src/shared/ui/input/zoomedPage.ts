/** Whether the user has zoomed in with two fingers, and sees only a part of the page. */
export function isPageZoomed(): boolean {
  return Number(visualViewport?.scale) > 1.01;
}

/**
 * Sets the class `is-zoomed` while the page is zoomed. Style sheets then let a finger move the view
 * everywhere.
 */
export function trackPageZoom(): void {
  const { classList } = document.documentElement;
  const update = () => classList.toggle("is-zoomed", isPageZoomed());
  visualViewport?.addEventListener("resize", update);
}
