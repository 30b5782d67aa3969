const MIN_TEXT_HEIGHT_PX = 16;
const TEXT_PADDING_PX = 9;

/** Returns the height of each row of column headers, from top to bottom. Cuts off texts that are too long. */
export function measureHeaderHeights(grid: HTMLElement, depth: number): readonly number[] {
  // First measure the texts at their full height. Few are too long, and with a maximum height, the browser
  // must calculate the layout of all headers again.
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
 * Returns the maximum height of the text in a column header. Headers are always visible, so they must leave
 * half of the grid to the rows, if there are enough rows.
 */
function findMaxTextHeight(grid: HTMLElement): number {
  const heightOf = (part: string) =>
    grid.querySelector<HTMLElement>(`.widgetgrid-${part}`)?.offsetHeight ?? 0;
  const height = grid.clientHeight - heightOf("totals");
  return height - Math.min(heightOf("rows"), height / 2);
}
