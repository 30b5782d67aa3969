/**
 * The heights and positions of the rows in a long list. Stores only the rows that are higher than usual, so
 * that the list stays fast with thousands of rows.
 */
export class RowHeights {
  readonly #defaultHeight: number;
  /** By how many pixels a row is higher than usual. Other rows are not in this map. */
  readonly #extraHeights = new Map<number, number>();

  constructor(defaultHeight: number) {
    this.#defaultHeight = defaultHeight;
  }

  /**
   * Returns the distance of a row from the start of the list, in pixels. The position of the row after the
   * last one is the height of the list.
   */
  offsetOfRow(row: number): number {
    let top = row * this.#defaultHeight;
    for (const [other, extra] of this.#extraHeights) if (other < row) top += extra;
    return top;
  }

  /** Returns the row at this distance from the start of the list. */
  rowAtOffset(offset: number): number {
    let first = 0;
    let last = Math.max(0, Math.floor(offset / this.#defaultHeight));
    while (first < last) {
      const middle = Math.ceil((first + last) / 2);
      if (this.offsetOfRow(middle) <= offset) first = middle;
      else last = middle - 1;
    }
    return first;
  }

  /** Returns by how many pixels the height has changed. */
  setHeight(row: number, height: number): number {
    const before = this.#extraHeights.get(row) ?? 0;
    const extra = Math.max(0, Math.round(height) - this.#defaultHeight);
    if (extra === 0) this.#extraHeights.delete(row);
    else this.#extraHeights.set(row, extra);
    return extra - before;
  }
}
