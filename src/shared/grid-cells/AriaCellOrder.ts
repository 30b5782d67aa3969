import type { CellPane } from "./CellPane.ts";
import type { CellLook, PaneColumn } from "./CellTable.ts";

/**
 * Tells screen readers which cells belong to a row, and in which order. The elements don't show this, because
 * the cells of a row are in several panes, and their order changes when the user scrolls.
 * Chromium finds the header of a cell by its position in the row, and ignores `aria-colindex`. Therefore,
 * each row must start with one row header, and have as many cells as there are column headers. Everything
 * else comes after the cells, or is hidden.
 */
export class AriaCellOrder {
  readonly #id: string;
  #idCount = 0;

  /** All ids that this object creates start with `id`. */
  constructor(id: string) {
    this.#id = id;
  }

  /** Gives the element an id if it has none. */
  getOrCreateId(element: Element): string {
    element.id ||= `${this.#id}-${++this.#idCount}`;
    return element.id;
  }

  /**
   * Tells screen readers the order of the rows in this pane, and of the cells in each row. `cellsBefore` and
   * `cellsAfter` return the cells of a row that are in other panes.
   */
  setRowAndCellOrder<Row, Column extends PaneColumn, Look extends CellLook>(
    pane: CellPane<Row, Column, Look> | undefined,
    cellsBefore: (index: number) => readonly Element[],
    cellsAfter: (index: number) => readonly Element[] = () => [],
  ): void {
    if (!pane) return;
    const rows = pane.listDrawnRows();
    for (const { element, index } of rows) {
      this.#setAriaOwns(element, [
        ...cellsBefore(index),
        ...pane.listCellsInRow(index),
        ...cellsAfter(index),
      ]);
    }
    this.#setAriaOwns(
      pane.element,
      rows.map(({ element }) => element),
    );
  }

  /**
   * Makes screen readers read the headers of column groups last. The column headers already contain the names
   * of their groups.
   */
  appendHeaderGroups(headers: Element, groups: readonly Element[]): void {
    if (groups.length > 0) this.#setAriaOwns(headers, groups);
    else headers.removeAttribute("aria-owns");
  }

  /** Hides from screen readers the headers of columns whose cells are not drawn. */
  hideUndrawnHeaders(headers: readonly Element[], isDrawn: (position: number) => boolean): void {
    headers.forEach((header, position) => {
      const hidden = isDrawn(position) ? null : "true";
      if (header.ariaHidden !== hidden) header.ariaHidden = hidden;
    });
  }

  #setAriaOwns(owner: Element, elements: readonly Element[]): void {
    owner.setAttribute(
      "aria-owns",
      elements.map((element) => this.getOrCreateId(element)).join(" "),
    );
  }
}
