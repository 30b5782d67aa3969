const LOWEST_TEXT_PX = 16;
const AROUND_TEXT_PX = 9;

/** How high each row of headers has to be for its longest text, from the top. */
export function updateGridHeaderHeights(grid: HTMLElement, depth: number): readonly number[] {
  // Hardly any is too long, and a limit has the browser lay out all of them once more.
  grid.removeAttribute("data-cuts-headers");
  const room = findTextRoom(grid);
  const texts = Array.from({ length: depth }, () => LOWEST_TEXT_PX);
  for (const cell of grid.querySelectorAll<HTMLElement>("[data-level]")) {
    const label = cell.querySelector<HTMLElement>(".customHeaderLabel");
    const level = cell.dataset.level === "last" ? depth - 1 : Number(cell.dataset.level);
    texts[level] = Math.max(texts[level] ?? 0, label?.offsetHeight ?? 0);
  }
  if (texts.some((height) => height > room)) {
    grid.style.setProperty("--header-text-room", `${room}px`);
    grid.setAttribute("data-cuts-headers", "");
  }
  const most = Math.max(room, LOWEST_TEXT_PX);
  return texts.map((height) => Math.min(height, most) + AROUND_TEXT_PX);
}

/** Headers always stay in view, so the longest of them leaves half of the grid to the rows, if they need it. */
function findTextRoom(grid: HTMLElement): number {
  const heightOf = (part: string) =>
    grid.querySelector<HTMLElement>(`.widgetgrid-${part}`)?.offsetHeight ?? 0;
  const room = grid.clientHeight - heightOf("totals");
  return room - Math.min(heightOf("rows"), room / 2);
}
