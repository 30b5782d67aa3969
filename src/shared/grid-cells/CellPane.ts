import type { CellLook, CellTable, PaneColumn } from "./CellTable.ts";
import { RowElement } from "./RowElement.ts";

/** The visible part of a pane, in pixels from its top left corner. */
export interface Viewport {
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly height: number;
}

/** The cell that contains an element of the page. */
export interface FoundCell<Row, Column, Look> {
  readonly row: Row;
  /** The index of the row in its table. */
  readonly index: number;
  /** Undefined if the element is in the row, but not in a cell. The same applies to `look`. */
  readonly column: Column | undefined;
  readonly look: Look | undefined;
  readonly cell: HTMLElement;
}

export interface IndexRange {
  readonly first: number;
  readonly end: number;
}

const EMPTY_RANGE: IndexRange = { first: 0, end: 0 };
/**
 * Rows are added and removed in groups of this size, so that slow scrolling needs no drawing in most frames.
 */
const ROW_BATCH = 4;
/**
 * The number of rows that are drawn in advance above and below the view. For columns, `WIDTH_AHEAD` is the
 * same in pixels.
 */
const ROWS_AHEAD = 8;
const WIDTH_AHEAD = 120;

/**
 * Draws the visible cells of a table. When a row scrolls out of view, its elements are reused for the row
 * that appears at the other end.
 */
export class CellPane<Row, Column extends PaneColumn, Look extends CellLook> {
  readonly element: HTMLElement;
  #table: CellTable<Row, Column, Look> | undefined;
  /** The element at `index % #rowCount` shows the row with this index. */
  #rows: RowElement<Row, Column, Look>[] = [];
  #rowCount = 0;
  #cellCount = 0;
  #rowRange = EMPTY_RANGE;
  #columnRange = EMPTY_RANGE;
  /** Infinitely far away at first, so that the first drawing contains only the visible columns. */
  #lastLeft = Number.NEGATIVE_INFINITY;
  #lastTop = 0;

  constructor(element: HTMLElement) {
    this.element = element;
    // Phones pass a tap to the nearest element with a `click` listener. Without this one, a tap on the first
    // row could press the header above it.
    element.onclick = () => undefined;
  }

  /** Draws a table. Call it again when the table has changed. */
  drawTable(table: CellTable<Row, Column, Look>, view: Viewport): void {
    this.#table = table;
    this.#resizeElementPool(table, view);
    for (const row of this.#rows) if (row) row.index = -1;
    this.#rowRange = EMPTY_RANGE;
    this.#columnRange = EMPTY_RANGE;
    this.drawVisibleCells(view);
    this.#removeUnusedRows();
  }

  redraw(view: Viewport): void {
    if (this.#table) this.drawTable(this.#table, view);
  }

  /**
   * Draws the rows and columns that have become visible. If all rows must change at once, only the visible
   * ones are drawn now. The next call, or the one after the scrolling (`hasScrollEnded`), draws more rows in
   * advance.
   */
  drawVisibleCells(view: Viewport, hasScrollEnded = false): void {
    const table = this.#table;
    if (!table) return;
    // Don't draw columns in advance during fast scrolling, because the user would never see them.
    const isFastSidewaysScroll =
      !hasScrollEnded && Math.abs(view.left - this.#lastLeft) > WIDTH_AHEAD;
    const isJumpToOtherRows = Math.abs(view.top - this.#lastTop) > ROWS_AHEAD * table.rowHeight;
    this.#lastLeft = view.left;
    this.#lastTop = view.top;
    const columns = findVisibleColumns(view, table.columns, isFastSidewaysScroll ? 0 : WIDTH_AHEAD);
    const drawsOnlyVisibleRows =
      !hasScrollEnded && (isJumpToOtherRows || !isSameRange(columns, this.#columnRange));
    const rows = findVisibleRows(view, table, drawsOnlyVisibleRows ? 0 : ROWS_AHEAD);
    if (!isSameRange(rows, this.#rowRange) || !isSameRange(columns, this.#columnRange)) {
      this.#rowRange = rows;
      this.#columnRange = columns;
      for (let index = rows.first; index < rows.end; index++) {
        const row = this.#getOrCreateRow(index, table);
        row.showRow(index, table, columns);
        // Add a new row when its cells are complete, because changes of elements on the page take longer.
        if (!row.element.parentElement) this.element.append(row.element);
      }
    }
    if (hasScrollEnded) this.#hideOffscreenCells();
  }

  /**
   * Hides from screen readers what has scrolled out of view. Otherwise, they would find different columns in
   * the rows, and rows in the wrong order.
   */
  #hideOffscreenCells(): void {
    const shown = new Set(this.listDrawnRows());
    for (const row of this.#rows) {
      if (!row) continue;
      if (shown.has(row)) row.clearCellsOutside(this.#columnRange);
      else row.setAriaHidden(true);
    }
  }

  rowAt(index: number): RowElement<Row, Column, Look> | undefined {
    const row = this.#rows[index % this.#rowCount];
    return row?.index === index ? row : undefined;
  }

  /** Whether the cells of this column are drawn. All rows have the same drawn columns. */
  isColumnDrawn(position: number): boolean {
    const { first, end } = this.#columnRange;
    return first <= position && position < end;
  }

  /** Returns the cells from left to right. Empty if the row is not drawn. */
  listCellsInRow(index: number): readonly Element[] {
    return (this.rowAt(index)?.listCells() ?? []).map(({ element }) => element);
  }

  /** Finds the row and the cell that contain an element. */
  findCell(target: Element): FoundCell<Row, Column, Look> | undefined {
    const element = this.#rows.find((each) => each?.element.contains(target));
    const row = element && this.#table?.rows[element.index];
    if (row === undefined || !element) return undefined;
    const cell = element.cellContaining(target);
    const column = this.#table?.columns[cell?.columnIndex ?? -1];
    const look = column && this.#table?.describeCell(row, column);
    return { row, index: element.index, column, look, cell: cell?.element ?? element.element };
  }

  /** Returns the drawn rows from top to bottom, although their elements may have another order. */
  listDrawnRows(): readonly RowElement<Row, Column, Look>[] {
    const { first, end } = this.#rowRange;
    const rows = Array.from({ length: end - first }, (_, offset) => this.rowAt(first + offset));
    return rows.filter((row) => row !== undefined);
  }

  #getOrCreateRow(
    index: number,
    table: CellTable<Row, Column, Look>,
  ): RowElement<Row, Column, Look> {
    const slot = index % this.#rowCount;
    const existingRow = this.#rows[slot];
    if (existingRow) return existingRow;
    const row = new RowElement<Row, Column, Look>(this.#cellCount, table.hasRowsInOtherPane);
    this.#rows[slot] = row;
    return row;
  }

  /**
   * Changes the number of reused elements. Removes all of them first, because with another number, each
   * element shows another row.
   */
  #resizeElementPool({ columns, rowHeight }: CellTable<Row, Column, Look>, view: Viewport): void {
    const rowCount = Math.ceil(view.height / rowHeight) + 2 * (ROWS_AHEAD + ROW_BATCH);
    const cellCount = Math.max(1, maxColumnsInView(columns, view.width + 2 * WIDTH_AHEAD));
    if (rowCount === this.#rowCount && cellCount === this.#cellCount) return;
    this.#rowCount = rowCount;
    this.#cellCount = cellCount;
    this.#rows = [];
    this.element.replaceChildren();
  }

  #removeUnusedRows(): void {
    this.#rows.forEach((row, slot) => {
      if (row.index >= 0) return;
      row.element.remove();
      delete this.#rows[slot];
    });
  }
}

function findVisibleRows(
  { top, height }: Viewport,
  { rows: { length: count }, rowHeight }: Pick<CellTable, "rows" | "rowHeight">,
  ahead: number,
): IndexRange {
  const first = Math.floor(top / rowHeight / ROW_BATCH) * ROW_BATCH - ahead;
  const end = Math.ceil((top + height) / rowHeight / ROW_BATCH) * ROW_BATCH + ahead;
  return { first: Math.max(0, Math.min(first, count)), end: Math.max(0, Math.min(end, count)) };
}

function findVisibleColumns(
  { left, width }: Viewport,
  columns: readonly PaneColumn[],
  ahead: number,
): IndexRange {
  const from = left - ahead;
  const to = left + width + ahead;
  let first = 0;
  while (first < columns.length && rightEdgeOf(columns[first]) <= from) first++;
  let end = first;
  while (end < columns.length && (columns[end]?.left ?? 0) < to) end++;
  return { first, end };
}

/** Returns the largest number of columns that can be visible at once. */
function maxColumnsInView(columns: readonly PaneColumn[], width: number): number {
  let max = 0;
  let first = 0;
  columns.forEach(({ left }, position) => {
    while (rightEdgeOf(columns[first]) <= left - width) first++;
    max = Math.max(max, position - first + 1);
  });
  return max;
}

function rightEdgeOf(column: PaneColumn | undefined): number {
  return column ? column.left + column.width : Number.POSITIVE_INFINITY;
}

function isSameRange(one: IndexRange, other: IndexRange): boolean {
  return one.first === other.first && one.end === other.end;
}

/**
 * Returns how far something is outside of the view. Negative if it is before the view, and 0 if it is
 * visible.
 */
export function distanceOutsideView(
  start: number,
  length: number,
  viewStart: number,
  viewLength: number,
): number {
  if (start < viewStart) return start - viewStart;
  return Math.max(0, start + length - viewStart - viewLength);
}
