const MIN_TEXT_HEIGHT_PX = 16;
const TEXT_PADDING_PX = 9;

/** Returns the height of each row of headers, from top to bottom. Cuts off texts that are too long. */
export function measureHeaderHeights(grid: HTMLElement, depth: number): readonly number[] {
  // First measure without a limit. Texts are rarely too long, and with a limit, the browser must calculate
  // the layout of all headers again.
  grid.removeAttribute("data-cuts-headers");
  const maxTextHeight = findMaxTextHeight(grid);
  const textHeights = Array.from({ length: depth }, () => MIN_TEXT_HEIGHT_PX);
  for (const cell of grid.querySelectorAll<HTMLElement>("[data-level]")) {
    const label = cell.querySelector<HTMLElement>(".customHeaderLabel");
    const level = cell.dataset.level === "last" ? depth - 1 : Number(cell.dataset.level);
    textHeights[level] = Math.max(textHeights[level] ?? 0, label?.offsetHeight ?? 0);
  }
  if (textHeights.some((height) => height > maxTextHeight)) {
    grid.style.setProperty("--header-text-room", `${maxTextHeight}px`);
    grid.setAttribute("data-cuts-headers", "");
  }
  const limit = Math.max(maxTextHeight, MIN_TEXT_HEIGHT_PX);
  return textHeights.map((height) => Math.min(height, limit) + TEXT_PADDING_PX);
}

/**
 * Returns the maximum height of a header's text. Headers never scroll away, so they leave half of the grid to
 * the rows if the rows need it.
 */
function findMaxTextHeight(grid: HTMLElement): number {
  const heightOf = (part: string) =>
    grid.querySelector<HTMLElement>(`.widgetgrid-${part}`)?.offsetHeight ?? 0;
  const height = grid.clientHeight - heightOf("totals");
  return height - Math.min(heightOf("rows"), height / 2);
}
