/** The field over a cell in which a figure is being written; `scroller` holds the cells of its grid. */
export function findField({ parentElement: grid }: Element): HTMLInputElement | null {
  return grid?.querySelector<HTMLInputElement>(".grid-cell-edit-numeric-input") ?? null;
}
