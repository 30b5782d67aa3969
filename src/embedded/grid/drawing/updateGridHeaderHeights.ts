const LOWEST_TEXT_PX = 16;
const AROUND_TEXT_PX = 9;

/** How high each row of headers has to be for its longest text, from the top. */
export function updateGridHeaderHeights(header: Element, depth: number): readonly number[] {
  const texts = Array.from({ length: depth }, () => LOWEST_TEXT_PX);
  for (const cell of header.querySelectorAll<HTMLElement>("[data-level]")) {
    const label = cell.querySelector<HTMLElement>(".customHeaderLabel");
    const level = cell.dataset.level === "last" ? depth - 1 : Number(cell.dataset.level);
    texts[level] = Math.max(texts[level] ?? 0, label?.offsetHeight ?? 0);
  }
  return texts.map((height) => height + AROUND_TEXT_PX);
}
