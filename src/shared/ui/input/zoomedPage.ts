/** Whether somebody has zoomed in with two fingers, and sees only a part of the page. */
export function isPageZoomed(): boolean {
  return Number(visualViewport?.scale) > 1.01;
}

/** Tells it to the page's styles, too: a finger then has to move the view. */
export function markZoomedPage(): void {
  const { classList } = document.documentElement;
  const mark = () => classList.toggle("is-zoomed", isPageZoomed());
  visualViewport?.addEventListener("resize", mark);
}
