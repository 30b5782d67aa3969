import type { CellPane } from "./CellPane.ts";
import type { CellLook, PaneColumn } from "./CellTable.ts";

/**
 * Tells screen readers which cells make up a row, and their order: they stand in several panes, and
 * scrolling has mixed up the elements.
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

  #own(owner: Element, elements: readonly Element[]): void {
    owner.setAttribute("aria-owns", elements.map((element) => this.idOf(element)).join(" "));
  }
}
