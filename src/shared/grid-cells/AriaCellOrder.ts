import type { CellPane } from "./CellPane.ts";
import type { CellLook, PaneColumn } from "./CellTable.ts";

/**
 * Tells screen readers which cells belong to a row, and in which order. The elements don't show this: the
 * cells of a row are in several panes, and scrolling mixes up their order.
 *
 * Chromium finds the header of a cell by its position in the row, and ignores `aria-colindex`. Therefore,
 * each row must start with one row header, and have as many cells as there are column headers. Everything
 * else comes after the cells, or is hidden.
 */
export class AriaCellOrder {
  readonly #id: string;
  #idCount = 0;

  /** The ids of all elements start with this one. */
  constructor(id: string) {
    this.#id = id;
  }

  /** Returns the id of an element, and creates one if there is none. */
  idOf(element: Element): string {
    element.id ||= `${this.#id}-${++this.#idCount}`;
    return element.id;
  }

  /**
   * Sets the order of the rows in this pane, and of the cells in each row. `before` and `after` return the
   * cells that other panes contain for a row.
   */
  setRowsAndCells<Row, Column extends PaneColumn, Look extends CellLook>(
    pane: CellPane<Row, Column, Look> | undefined,
    before: (index: number) => readonly Element[],
    after: (index: number) => readonly Element[] = () => [],
  ): void {
    if (!pane) return;
    const rows = pane.listDrawnRows();
    for (const { element, index } of rows) {
      this.#setAriaOwns(element, [
        ...before(index),
        ...pane.listCellsInRow(index),
        ...after(index),
      ]);
    }
    this.#setAriaOwns(
      pane.element,
      rows.map(({ element }) => element),
    );
  }

  /** Places the captions of column groups after the column headers, whose names already contain them. */
  setHeaderGroups(headers: Element, groups: readonly Element[]): void {
    if (groups.length > 0) this.#setAriaOwns(headers, groups);
    else headers.removeAttribute("aria-owns");
  }

  /** For screen readers, hides the headers of columns whose cells are not drawn. */
  hideUndrawnHeaders(headers: readonly Element[], isDrawn: (position: number) => boolean): void {
    headers.forEach((header, position) => {
      const hidden = isDrawn(position) ? null : "true";
      if (header.ariaHidden !== hidden) header.ariaHidden = hidden;
    });
  }

  #setAriaOwns(owner: Element, elements: readonly Element[]): void {
    owner.setAttribute("aria-owns", elements.map((element) => this.idOf(element)).join(" "));
  }
}
