import type { GridCursor, KeyboardGrid, KeyPress } from "../../shared/grid-cells/GridCursor.ts";
import type { CellPosition } from "../../shared/grid-cells/moveByKey.ts";
import type { GridColumn } from "./columns/arrangeColumns.ts";
import { CORNER_HEADER_ID } from "./columns/findHeader.ts";
import type { GridModel } from "./GridModel.ts";
import type { GridPanes, PaneName } from "./GridPanes.ts";

/** Tells `GridCursor` which cells the arrow keys reach, and handles Enter and Space. */
export class GridKeys implements KeyboardGrid {
  readonly #grid: GridModel;
  readonly #panes: GridPanes;
  /** The `focusedRow` or `focusedColumn` to which the cursor was last moved. */
  #lastFocused: unknown;

  constructor(grid: GridModel, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
  }

  get columnIds(): readonly string[] {
    return this.#columns.map(getColumnId);
  }

  get rowCount(): number {
    const { rows, rowHeaders } = this.#grid.layout;
    return rows.main.length + (rowHeaders ? 0 : rows.pinned.length);
  }

  handleKey({ key, altKey, shiftKey }: KeyPress, cell: Element | undefined): boolean {
    if (altKey) return false;
    if (key === "Enter") click(cell);
    else if (key === " " && shiftKey) this.#selectRow(cell);
    else if (key === " ") click(cell?.querySelector(".expand-collapse-icon"));
    else return false;
    return true;
  }

  /** Does the same as a long press on the row. */
  #selectRow(cell: Element | undefined): void {
    const found = cell && this.#panes.cells.findCell(cell);
    if (found) this.#grid.onRowLongPress(found.row);
  }

  reveal(position: CellPosition): void {
    const { mainRow, mainColumn } = this.#toMainPosition(position);
    this.#panes.cells.reveal(mainRow, this.#grid.layout.main.columns[mainColumn]);
  }

  /**
   * Moves the keyboard cursor to the member that the server has focused, for example after a search.
   * Otherwise, the next arrow key would scroll back to the previous cell.
   */
  moveCursorToFocusedMember(cursor: GridCursor): void {
    const { focusedRow, focusedColumn, layout } = this.#grid;
    const found = focusedRow ?? focusedColumn;
    if (found === this.#lastFocused) return;
    this.#lastFocused = found;
    const row = focusedRow ? layout.rows.main.indexOf(focusedRow) : -1;
    const column = layout.main.columns.findIndex(({ dataIndex }) => dataIndex === focusedColumn);
    if (row >= 0) cursor.moveToVisibleCell({ row: row + this.#rowsBeforeMain, column: 0 });
    if (column >= 0)
      cursor.moveToVisibleCell({ row: 1, column: column + this.#leadColumns.length });
  }

  elementAt(position: CellPosition): Element | undefined {
    const { rowHeaders } = this.#grid.layout;
    const { row, column } = position;
    const { mainRow, mainColumn } = this.#toMainPosition(position);
    if (row === 0) return this.#findHeader("column", this.columnIds[column] ?? "");
    if (mainRow >= 0 && mainColumn >= 0) return this.#findCell("main", mainRow, mainColumn);
    if (rowHeaders) {
      if (column > 0) return this.#findCell("pinned", mainRow, column - 1);
      const header = rowHeaders.headers.findLast((each) => each.row === mainRow);
      return header && this.#findHeader("row", header.id);
    }
    if (mainRow >= 0) return this.#findCell("locked", mainRow, column);
    if (mainColumn >= 0) return this.#findCell("pinned", row - 1, mainColumn);
    return this.#findCell("pinnedLocked", row - 1, column);
  }

  findPosition(target: Element): CellPosition | undefined {
    const { rowHeaders } = this.#grid.layout;
    const header = target.closest<HTMLElement>("[data-header-id]");
    if (header) {
      const id = header.dataset.headerId ?? "";
      const row = rowHeaders?.headers.find((each) => each.id === id)?.row;
      if (row !== undefined && header.role === "rowheader") {
        return { row: row + this.#rowsBeforeMain, column: 0 };
      }
      return { row: 0, column: this.columnIds.indexOf(id) };
    }
    const found = this.#panes.cells.findCell(target);
    if (!found?.column) return undefined;
    const isPinnedRow = found.pane.startsWith("pinned") && !rowHeaders;
    const row = found.index + (isPinnedRow ? 1 : this.#rowsBeforeMain);
    return { row, column: this.#columns.indexOf(found.column) };
  }

  get #columns(): readonly (GridColumn | undefined)[] {
    return [...this.#leadColumns, ...this.#grid.layout.main.columns];
  }

  /**
   * The columns that stay at the left edge. The first one is undefined if the grid has row headers, because
   * these are not a `GridColumn`.
   */
  get #leadColumns(): readonly (GridColumn | undefined)[] {
    const { locked, rowHeaders, pinnedColumns } = this.#grid.layout;
    if (rowHeaders) return [undefined, ...(pinnedColumns?.columns ?? [])];
    return locked?.columns ?? [];
  }

  get #rowsBeforeMain(): number {
    const { rows, rowHeaders } = this.#grid.layout;
    return rowHeaders ? 1 : 1 + rows.pinned.length;
  }

  /**
   * Converts a position in the whole grid to one in the main pane. Negative numbers mean that the cell is in
   * another pane.
   */
  #toMainPosition({ row, column }: CellPosition) {
    return { mainRow: row - this.#rowsBeforeMain, mainColumn: column - this.#leadColumns.length };
  }

  #findCell(name: PaneName, row: number, column: number): Element | undefined {
    return this.#panes.cells.getPane(name)?.rowAt(row)?.cellAt(column)?.element;
  }

  #findHeader(kind: "row" | "column", id: string): Element | undefined {
    const selector = `[role=${kind}header][data-header-id="${CSS.escape(id)}"]`;
    return this.#panes.cells.element?.querySelector(selector) ?? undefined;
  }
}

const getColumnId = (column: GridColumn | undefined): string => column?.id ?? CORNER_HEADER_ID;

function click(element: Element | null | undefined): void {
  if (element instanceof HTMLElement) element.click();
}
