import type { CellPane } from "./CellPane.ts";
import type { CellLook, PaneColumn } from "./CellTable.ts";

/**
 * Tells screen readers which cells make up a row, and their order: they stand in several panes, and
 * scrolling has mixed up the elements.
 *
 * Chromium takes the header with the same place in its row for that of a cell, whatever either says
 * of its column. So all rows must begin with one header, and have as many cells as there are
 * headers: what else stands there follows the cells, or is hidden.
 */
export class CellOrder {
  readonly #id: string;
  #ids = 0;

  /** All ids begin with this one. */
  constructor(id: string) {
    this.#id = id;
  }

  /** Elements get their ids when somebody first refers to them. */
  idOf(element: Element): string {
    element.id ||= `${this.#id}-${++this.#ids}`;
    return element.id;
  }

  /** The rows are those of this pane; what stands beside them comes from others. */
  tell<Row, Column extends PaneColumn, Look extends CellLook>(
    pane: CellPane<Row, Column, Look> | undefined,
    before: (index: number) => readonly Element[],
    after: (index: number) => readonly Element[] = () => [],
  ): void {
    if (!pane) return;
    const rows = pane.listRows();
    for (const { element, index } of rows) {
      this.#own(element, [...before(index), ...pane.cellsOf(index), ...after(index)]);
    }
    this.#own(
      pane.element,
      rows.map(({ element }) => element),
    );
  }

  /** Captions of groups follow the headers, whose names hold theirs. */
  tellGroups(headers: Element, groups: readonly Element[]): void {
    if (groups.length > 0) this.#own(headers, groups);
    else headers.removeAttribute("aria-owns");
  }

  /** Leaves the headers of columns out whose cells are not drawn. */
  tellHeaders(headers: readonly Element[], isDrawn: (position: number) => boolean): void {
    headers.forEach((header, position) => {
      const hidden = isDrawn(position) ? null : "true";
      if (header.ariaHidden !== hidden) header.ariaHidden = hidden;
    });
  }

  #own(owner: Element, elements: readonly Element[]): void {
    owner.setAttribute("aria-owns", elements.map((element) => this.idOf(element)).join(" "));
  }
}
