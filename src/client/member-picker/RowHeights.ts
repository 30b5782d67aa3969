/**
 * Where the rows of a long list stand. Nearly all have the usual height, and only the others are
 * kept: so a list of many thousands costs no more than a short one, and neither does its growth.
 */
export class RowHeights {
  readonly #usual: number;
  /** How much higher a row is than usual. */
  readonly #extras = new Map<number, number>();

  constructor(usual: number) {
    this.#usual = usual;
  }

  /** The distance from the beginning of the list. That of the row after the last is its length. */
  topOf(row: number): number {
    let top = row * this.#usual;
    for (const [other, extra] of this.#extras) if (other < row) top += extra;
    return top;
  }

  /** The row that stands at a distance from the beginning. */
  rowAt(distance: number): number {
    let first = 0;
    let last = Math.max(0, Math.floor(distance / this.#usual));
    while (first < last) {
      const middle = Math.ceil((first + last) / 2);
      if (this.topOf(middle) <= distance) first = middle;
      else last = middle - 1;
    }
    return first;
  }

  /** Gives by how much the row has grown. */
  setHeight(row: number, height: number): number {
    const before = this.#extras.get(row) ?? 0;
    const extra = Math.max(0, Math.round(height) - this.#usual);
    if (extra === 0) this.#extras.delete(row);
    else this.#extras.set(row, extra);
    return extra - before;
  }
}
