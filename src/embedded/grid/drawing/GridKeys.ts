import type { KeyboardGrid, KeyPress } from "../../../shared/grid-cells/GridCursor.ts";
import type { CellPosition } from "../../../shared/grid-cells/moveByKey.ts";
import type { GridCell } from "../GridCell.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { GridPanes } from "./GridPanes.ts";
import { COLUMN_EDGE_SELECTOR } from "./HeaderGestures.ts";

/** Tells `GridCursor` where the cells are, and handles keys that do something in a cell, such as Enter. */
export class GridKeys implements KeyboardGrid {
  readonly #grid: GridWidget;
  readonly #panes: GridPanes;

  constructor(grid: GridWidget, panes: GridPanes) {
    this.#grid = grid;
    this.#panes = panes;
  }

  get columnIds(): readonly string[] {
    return this.#grid.columns.shownColumns.map(({ def }) => def.colId);
  }

  get rowCount(): number {
    return this.#panes.rowCount;
  }

  get areRowsLoading(): boolean {
    return this.#grid.pendingChanges.areRowsLoading;
  }

  /**
   * Returns an id that stays the same when the row moves. Totals have one, too, because they move when rows
   * are added above them.
   */
  rowIdAt(row: number): string | undefined {
    const { lines } = this.#grid.rows;
    const line = lines[row - 1];
    return line ? line.key : this.#totalsRowIds[row - 1 - lines.length];
  }

  findRow(id: string): number | undefined {
    const { lines } = this.#grid.rows;
    const index = lines.findIndex(({ key }) => key === id);
    if (index >= 0) return 1 + index;
    const sum = this.#totalsRowIds.indexOf(id);
    return sum < 0 ? undefined : 1 + lines.length + sum;
  }

  get #totalsRowIds(): readonly (string | undefined)[] {
    return this.#grid.listTotals().map(({ rowId }) => rowId);
  }

  findPosition(target: Element): CellPosition | undefined {
    if (target.matches(COLUMN_EDGE_SELECTOR)) return undefined;
    const header = target.closest<HTMLElement>("[data-header-id]");
    if (header) return { row: 0, column: this.columnIds.indexOf(header.dataset.headerId ?? "") };
    const found = this.#panes.findCell(target);
    if (!found) return undefined;
    const { line, def, isTotal } = found;
    const { lines } = this.#grid.rows;
    const index = isTotal ? lines.length + line.index : lines.indexOf(line);
    return { row: 1 + index, column: this.columnIds.indexOf(def.colId) };
  }

  positionOfCell({ line, def }: GridCell): CellPosition {
    return { row: this.findRow(line.key) ?? 1, column: this.columnIds.indexOf(def.colId) };
  }

  elementAt({ row, column }: CellPosition): Element | undefined {
    if (row > 0) return this.#panes.elementAt(row - 1, column);
    const id = CSS.escape(this.columnIds[column] ?? "");
    return this.#panes.cells.element?.querySelector(`[data-header-id="${id}"]`) ?? undefined;
  }

  /** Columns at the left or right edge are always visible, so only the others need horizontal scrolling. */
  reveal({ row, column }: CellPosition): void {
    const { shownColumns, sections } = this.#grid.columns;
    const known = shownColumns[column];
    const isScrolled = known && sections.middle.columns.includes(known);
    this.#panes.cells.reveal(row - 1, isScrolled ? known : undefined);
  }

  handleKey(event: KeyPress, cell: Element | undefined): boolean {
    return this.#openMenuByKey(event, cell) || (!event.altKey && this.#handleCellKey(event, cell));
  }

  #openMenuByKey({ key, altKey, shiftKey }: KeyPress, cell: Element | undefined): boolean {
    if (!(altKey && key === "ArrowDown") && !(shiftKey && key === "F10")) return false;
    click(cell?.querySelector(".group-menu-icon, .barcode-icon"));
    return true;
  }

  #handleCellKey({ key, shiftKey, ctrlKey }: KeyPress, cell: Element | undefined): boolean {
    if (ctrlKey) return false;
    if (!cell) return false;
    const found = this.#panes.findCell(cell);
    const { line } = found ?? {};
    const isMember = found?.def.kind === "member";
    if (key === "Enter") click(cell);
    else if (key === " ") click(cell.querySelector("input, .enable-subtotals-control"), shiftKey);
    else if (key === "ArrowRight" && isMember && line && this.#canExpand(line))
      this.#grid.rowExpansion.toggle(line);
    else if (key === "ArrowLeft" && isMember && line?.isExpanded)
      this.#grid.rowExpansion.toggle(line);
    else return false;
    return true;
  }

  #canExpand(line: GridCell["line"]): boolean {
    return this.#grid.rowExpansion.canExpand(line) && !line.isExpanded;
  }
}

function click(element: Element | null | undefined, shiftKey = false): void {
  element?.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, shiftKey }));
}
