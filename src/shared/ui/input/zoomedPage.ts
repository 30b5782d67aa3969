/** Tells the page's styles whether somebody has zoomed into it: a finger then has to move the view. */
export function markZoomedPage(): void {
  const { classList } = document.documentElement;
  const mark = () => classList.toggle("is-zoomed", Number(visualViewport?.scale) > 1.01);
  visualViewport?.addEventListener("resize", mark);
}
