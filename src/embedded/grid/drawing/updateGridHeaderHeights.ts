const LOWEST_TEXT_PX = 16;
const AROUND_TEXT_PX = 9;

/** How high each row of headers has to be for its longest text, from the top. */
export function updateGridHeaderHeights(grid: HTMLElement, depth: number): readonly number[] {
  grid.style.setProperty("--header-text-room", `${findTextRoom(grid)}px`);
  const texts = Array.from({ length: depth }, () => LOWEST_TEXT_PX);
  for (const cell of grid.querySelectorAll<HTMLElement>("[data-level]")) {
    const label = cell.querySelector<HTMLElement>(".customHeaderLabel");
    const level = cell.dataset.level === "last" ? depth - 1 : Number(cell.dataset.level);
    texts[level] = Math.max(texts[level] ?? 0, label?.offsetHeight ?? 0);
  }
  return texts.map((height) => height + AROUND_TEXT_PX);
}

/** Headers always stay in view, so the longest of them leaves half of the grid to the rows, if they need it. */
function findTextRoom(grid: HTMLElement): number {
  const heightOf = (part: string) =>
    grid.querySelector<HTMLElement>(`.widgetgrid-${part}`)?.offsetHeight ?? 0;
  const room = grid.clientHeight - heightOf("totals");
  return room - Math.min(heightOf("rows"), room / 2);
}
