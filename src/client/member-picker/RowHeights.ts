/**
 * The heights and positions of the rows in a long list. Stores only the rows that are higher than usual, so
 * that the list stays fast with thousands of rows.
 */
export class RowHeights {
  readonly #defaultHeight: number;
  /** For each row that is higher than usual: by how many pixels. */
  readonly #extras = new Map<number, number>();

  constructor(usual: number) {
    this.#defaultHeight = usual;
  }

  /**
   * Returns the distance of a row from the start of the list, in pixels. The position of the row after the
   * last one is the height of the list.
   */
  topOf(row: number): number {
    let top = row * this.#defaultHeight;
    for (const [other, extra] of this.#extras) if (other < row) top += extra;
    return top;
  }

  /** Returns the row at this distance from the start of the list. */
  rowAt(distance: number): number {
    let first = 0;
    let last = Math.max(0, Math.floor(distance / this.#defaultHeight));
    while (first < last) {
      const middle = Math.ceil((first + last) / 2);
      if (this.topOf(middle) <= distance) first = middle;
      else last = middle - 1;
    }
    return first;
  }

  /** Returns by how many pixels the height has changed. */
  setHeight(row: number, height: number): number {
    const before = this.#extras.get(row) ?? 0;
    const extra = Math.max(0, Math.round(height) - this.#defaultHeight);
    if (extra === 0) this.#extras.delete(row);
    else this.#extras.set(row, extra);
    return extra - before;
  }
}
