import type { CellLook, CellTable, PaneColumn } from "./CellTable.ts";
import { RowElement } from "./RowElement.ts";

/** The part of a pane that can be seen, in its own pixels. */
export interface View {
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly height: number;
}

/** What an element of the page shows. */
export interface FoundCell<Row, Column, Look> {
  readonly row: Row;
  /** The row's place in its table. */
  readonly index: number;
  /** Undefined beside the last cell, as is its look. */
  readonly column: Column | undefined;
  readonly look: Look | undefined;
  readonly cell: HTMLElement;
}

export interface Range {
  readonly first: number;
  readonly end: number;
}

const NONE: Range = { first: 0, end: 0 };
/** So many rows come and go together: most frames of a slow scroll then cost nothing. */
const STEP = 4;
/** What is drawn in advance on either side. */
const ROWS_AHEAD = 8;
const WIDTH_AHEAD = 120;

/**
 * Draws the cells of a table that can be seen, on as many elements as fill the view. A row that
 * leaves at one end hands its elements to the one that comes in at the other.
 */
export class CellPane<Row, Column extends PaneColumn, Look extends CellLook> {
  readonly element: HTMLElement;
  #table: CellTable<Row, Column, Look> | undefined;
  /** The row with the index i is drawn by the element i modulo their number. */
  #rows: RowElement<Row, Column, Look>[] = [];
  #rowCount = 0;
  #cellCount = 0;
  #rowRange = NONE;
  #columnRange = NONE;
  #left = 0;
  #top = 0;

  constructor(element: HTMLElement) {
    this.element = element;
    // Browsers lead a finger to the nearest thing that listens: else to the header above the first row.
    element.onclick = () => undefined;
  }

  /** Shows another table, or the same one changed. */
  show(table: CellTable<Row, Column, Look>, view: View): void {
    this.#table = table;
    this.#makeRoom(table, view);
    for (const row of this.#rows) if (row) row.index = -1;
    this.#rowRange = NONE;
    this.#columnRange = NONE;
    this.drawInView(view);
    this.#dropUnused();
  }

  /** Shows what it does in a view of another size. */
  resize(view: View): void {
    if (this.#table) this.show(this.#table, view);
  }

  /**
   * Follows a step of scrolling. Other columns, or a leap to other rows, are a change to every row:
   * those out of sight then wait for the next step, or for the end of the movement.
   */
  drawInView(view: View, isResting = false): void {
    const table = this.#table;
    if (!table) return;
    // What a fast movement leaps over is never seen.
    const isLeap = !isResting && Math.abs(view.left - this.#left) > WIDTH_AHEAD;
    const isFall = Math.abs(view.top - this.#top) > ROWS_AHEAD * table.rowHeight;
    this.#left = view.left;
    this.#top = view.top;
    const columns = findColumns(view, table.columns, isLeap ? 0 : WIDTH_AHEAD);
    const isWaiting = !isResting && (isFall || !isSame(columns, this.#columnRange));
    const rows = findRows(view, table, isWaiting ? 0 : ROWS_AHEAD);
    if (!isSame(rows, this.#rowRange) || !isSame(columns, this.#columnRange)) {
      this.#rowRange = rows;
      this.#columnRange = columns;
      for (let index = rows.first; index < rows.end; index++) {
        this.#rowFor(index, table).show(index, table, columns);
      }
    }
    if (isResting) this.#hidePassed();
  }

  /** Screen readers are to find the same columns in all rows, and no row out of its order. */
  #hidePassed(): void {
    const shown = new Set(this.listRows());
    for (const row of this.#rows) {
      if (!row) continue;
      if (shown.has(row)) row.clearBeside(this.#columnRange);
      else row.setHidden(true);
    }
  }

  rowAt(index: number): RowElement<Row, Column, Look> | undefined {
    const row = this.#rows[index % this.#rowCount];
    return row?.index === index ? row : undefined;
  }

  /** Whether the cells of a column are drawn, in all rows alike. */
  hasColumn(position: number): boolean {
    const { first, end } = this.#columnRange;
    return first <= position && position < end;
  }

  /** The elements of a row's cells from left to right; none while it is out of view. */
  cellsOf(index: number): readonly Element[] {
    return (this.rowAt(index)?.listCells() ?? []).map(({ element }) => element);
  }

  /** The row that an element belongs to, and the cell in it. */
  find(target: Element): FoundCell<Row, Column, Look> | undefined {
    const element = this.#rows.find((each) => each?.element.contains(target));
    const row = element && this.#table?.rows[element.index];
    if (row === undefined || !element) return undefined;
    const cell = element.cellWith(target);
    const column = this.#table?.columns[cell?.position ?? -1];
    const look = column && this.#table?.describeCell(row, column);
    return { row, index: element.index, column, look, cell: cell?.element ?? element.element };
  }

  /** The rows on show from top to bottom, whatever the order of their elements. */
  listRows(): readonly RowElement<Row, Column, Look>[] {
    const { first, end } = this.#rowRange;
    const rows = Array.from({ length: end - first }, (_, offset) => this.rowAt(first + offset));
    return rows.filter((row) => row !== undefined);
  }

  #rowFor(index: number, table: CellTable<Row, Column, Look>): RowElement<Row, Column, Look> {
    const place = index % this.#rowCount;
    const known = this.#rows[place];
    if (known) return known;
    const row = new RowElement<Row, Column, Look>(this.#cellCount, table.isLead);
    this.#rows[place] = row;
    this.element.append(row.element);
    return row;
  }

  /** Another number of elements would change which one draws what, so it starts anew. */
  #makeRoom({ columns, rowHeight }: CellTable<Row, Column, Look>, view: View): void {
    const rowCount = Math.ceil(view.height / rowHeight) + 2 * (ROWS_AHEAD + STEP);
    const cellCount = Math.max(1, countColumns(columns, view.width + 2 * WIDTH_AHEAD));
    if (rowCount === this.#rowCount && cellCount === this.#cellCount) return;
    this.#rowCount = rowCount;
    this.#cellCount = cellCount;
    this.#rows = [];
    this.element.replaceChildren();
  }

  #dropUnused(): void {
    this.#rows.forEach((row, place) => {
      if (row.index >= 0) return;
      row.element.remove();
      delete this.#rows[place];
    });
  }
}

function findRows(
  { top, height }: View,
  { rows: { length: count }, rowHeight }: Pick<CellTable, "rows" | "rowHeight">,
  ahead: number,
): Range {
  const first = Math.floor(top / rowHeight / STEP) * STEP - ahead;
  const end = Math.ceil((top + height) / rowHeight / STEP) * STEP + ahead;
  return { first: Math.max(0, Math.min(first, count)), end: Math.max(0, Math.min(end, count)) };
}

function findColumns({ left, width }: View, columns: readonly PaneColumn[], ahead: number): Range {
  const from = left - ahead;
  const to = left + width + ahead;
  let first = 0;
  while (first < columns.length && endOf(columns[first]) <= from) first++;
  let end = first;
  while (end < columns.length && (columns[end]?.left ?? 0) < to) end++;
  return { first, end };
}

/** The most columns that a width can show. */
function countColumns(columns: readonly PaneColumn[], width: number): number {
  let most = 0;
  let first = 0;
  columns.forEach(({ left }, position) => {
    while (endOf(columns[first]) <= left - width) first++;
    most = Math.max(most, position - first + 1);
  });
  return most;
}

function endOf(column: PaneColumn | undefined): number {
  return column ? column.left + column.width : Number.POSITIVE_INFINITY;
}

function isSame(one: Range, other: Range): boolean {
  return one.first === other.first && one.end === other.end;
}

/** How far a part lies outside of what is seen; before it, that is below zero. */
export function distanceTo(
  start: number,
  length: number,
  seenStart: number,
  seenLength: number,
): number {
  if (start < seenStart) return start - seenStart;
  return Math.max(0, start + length - seenStart - seenLength);
}
