import { CurrentCell } from "../../shared/grid-cells/CurrentCell.ts";
import { clampPlace, moveByKey, type Place } from "../../shared/grid-cells/moveByKey.ts";
import type { GridColumn } from "./columns/arrangeColumns.ts";
import { CORNER_ID } from "./columns/findHeader.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridPanes } from "./GridPanes.ts";

interface KeyPress {
  readonly key: string;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
  preventDefault(): void;
}

/** Leads the keys of a grid, which has the focus as a whole and tells which of its cells is meant. */
export class GridCursor {
  readonly #grid: GridModel;
  readonly #panes: GridPanes;
  #place: Place = { row: 1, column: 0 };
  readonly #current = new CurrentCell();
  #hasFocus = false;
  /** The row or column that the server has led to last. */
  #found: unknown;

  constructor(grid: GridModel, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
    panes.onDrawn = this.#mark;
  }

  /**
   * Follows the focus until the returned function is called. The view library would not tell of the
   * focus that comes back from a closing card.
   */
  attach(): () => void {
    const scroller = this.#panes.scroller.current;
    const follow = ({ type }: FocusEvent) => {
      this.#hasFocus = type === "focusin";
      if (!this.#hasFocus) scroller?.removeAttribute("data-keys");
      this.#goToFound();
      this.#mark();
    };
    scroller?.addEventListener("focusin", follow);
    scroller?.addEventListener("focusout", follow);
    return () => {
      scroller?.removeEventListener("focusin", follow);
      scroller?.removeEventListener("focusout", follow);
    };
  }

  readonly onKeyDown = (event: KeyPress): void => {
    if (event.altKey || event.metaKey) return;
    this.#panes.scroller.current?.setAttribute("data-keys", "");
    this.#goToFound();
    const place = moveByKey(this.#place, event, this.#panes.rowsInView);
    if (place) this.#go(place);
    else if (event.key === "Enter") click(this.#current.element);
    else if (event.key === " " && event.shiftKey) this.#choose();
    else if (event.key === " ")
      click(this.#current.element?.querySelector(".expand-collapse-icon"));
    else return;
    event.preventDefault();
  };

  /** What a long press does to a row. */
  #choose(): void {
    const found = this.#current.element && this.#panes.find(this.#current.element);
    if (found) this.#grid.onRowItemTapHold(found.row);
  }

  #go({ row, column }: Place): void {
    const { rows, rowHeaders } = this.#grid.layout;
    const lastRow = rows.main.length + (rowHeaders ? 0 : rows.pinned.length);
    const lastColumn = this.#lead.length + this.#grid.layout.main.columns.length - 1;
    this.#place = clampPlace({ row, column }, { row: lastRow, column: lastColumn });
    const { mainRow, mainColumn } = this.#split();
    this.#panes.reveal(mainRow, this.#grid.layout.main.columns[mainColumn]);
    this.#mark();
  }

  /** The columns that stay at the left edge; that of the row headers has no column of its own. */
  get #lead(): readonly (GridColumn | undefined)[] {
    const { locked, rowHeaders, pinnedColumns } = this.#grid.layout;
    if (rowHeaders) return [undefined, ...(pinnedColumns?.columns ?? [])];
    return locked?.columns ?? [];
  }

  get #rowsBefore(): number {
    const { rows, rowHeaders } = this.#grid.layout;
    return rowHeaders ? 1 : 1 + rows.pinned.length;
  }

  /** The place within the main pane; below zero where it lies before that. */
  #split() {
    const { row, column } = this.#place;
    return { mainRow: row - this.#rowsBefore, mainColumn: column - this.#lead.length };
  }

  /** Keys go on from the member that the server leads to, or they would lead away from it. */
  #goToFound(): void {
    const { focusRow, focusColumn, layout } = this.#grid;
    const found = focusRow ?? focusColumn;
    if (found === this.#found) return;
    this.#found = found;
    const row = focusRow ? layout.rows.main.indexOf(focusRow) : -1;
    const column = layout.main.columns.findIndex(({ dataIndex }) => dataIndex === focusColumn);
    if (row >= 0) this.#place = { row: row + this.#rowsBefore, column: 0 };
    if (column >= 0) this.#place = { row: 1, column: column + this.#lead.length };
  }

  #find(): Element | undefined {
    const { main, rowHeaders } = this.#grid.layout;
    const { row, column } = this.#place;
    const { mainRow, mainColumn } = this.#split();
    if (row === 0) {
      const header = mainColumn < 0 ? this.#lead[column] : main.columns[mainColumn];
      return this.#panes.findHeader("column", header?.id ?? CORNER_ID);
    }
    if (rowHeaders && column === 0) {
      const header = rowHeaders.headers.findLast((each) => each.row === mainRow);
      return header && this.#panes.findHeader("row", header.id);
    }
    if (rowHeaders && mainColumn < 0) return this.#panes.cellAt("pinned", mainRow, column - 1);
    const [pane, lead] =
      mainRow < 0 ? (["pinned", "pinnedLocked"] as const) : (["main", "locked"] as const);
    const index = mainRow < 0 ? row - 1 : mainRow;
    return mainColumn < 0
      ? this.#panes.cellAt(lead, index, column)
      : this.#panes.cellAt(pane, index, mainColumn);
  }

  readonly #mark = (): void => {
    const scroller = this.#panes.scroller.current;
    if (scroller)
      this.#current.mark(scroller, this.#hasFocus ? this.#find() : undefined, this.#panes);
  };
}

function click(element: Element | null | undefined): void {
  if (element instanceof HTMLElement) element.click();
}
