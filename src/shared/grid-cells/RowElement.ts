import type { Cell } from "./Cell.ts";
import type { Range } from "./CellPane.ts";
import type { CellLook, CellTable, PaneColumn, RowLook } from "./CellTable.ts";
import { NO_STATES, tellStates } from "./rowStates.ts";

/** An element that shows one row after the other. */
export class RowElement<Row, Column extends PaneColumn, Look extends CellLook> {
  readonly element = document.createElement("grid-row");
  /** The column at position i is drawn by the cell i modulo their number. */
  readonly #cells: Cell<Look>[] = [];
  readonly #cellCount: number;
  #look: RowLook = { className: "", isSelected: false };
  #isHidden = false;
  /** The row's place in the table; below zero if nothing that it shows holds any more. */
  index = -1;

  /** Only one pane has the rows for screen readers; the others lend it their cells. */
  readonly #isLent: boolean;

  constructor(cellCount: number, isLent: boolean) {
    this.#cellCount = cellCount;
    this.#isLent = isLent;
    this.element.role = isLent ? "none" : "row";
  }

  show(index: number, table: CellTable<Row, Column, Look>, range: Range): void {
    const row = table.rows[index];
    if (row === undefined) return;
    if (this.#isHidden) this.setHidden(false);
    const { first, end } = range;
    const isNew = index !== this.index;
    if (isNew) this.#place(index, row, table);
    for (let position = first; position < end; position++) {
      const column = table.columns[position];
      const cell = this.#cellFor(position, table);
      if (!column || (!isNew && cell.position === position)) continue;
      const look = table.describeCell(row, column);
      if (look) cell.show(column, look);
      cell.tellRow(column.isRowHeader ? this.#look : NO_STATES);
      if (cell.position !== position) {
        cell.position = position;
        cell.element.ariaColIndex = String(table.columnsBefore + position + 1);
      }
    }
    if (isNew) this.clearBeside(range);
  }

  /** Empties the cells of columns outside of the range. */
  clearBeside({ first, end }: Range): void {
    for (const cell of this.#cells) {
      if (cell && (cell.position < first || cell.position >= end)) cell.clear();
    }
  }

  /** From screen readers. */
  setHidden(isHidden: boolean): void {
    if (isHidden === this.#isHidden) return;
    this.#isHidden = isHidden;
    this.element.ariaHidden = isHidden ? "true" : null;
  }

  /** The cell of a column, if it is drawn. */
  cellAt(position: number): Cell<Look> | undefined {
    const cell = this.#cells[position % this.#cellCount];
    return cell?.position === position ? cell : undefined;
  }

  cellWith(target: Element): Cell<Look> | undefined {
    return this.#cells.find((cell) => cell?.element.contains(target));
  }

  /** The cells on show from left to right, whatever the order of their elements. */
  listCells(): readonly Cell<Look>[] {
    const shown = this.#cells.filter((cell) => cell.position >= 0);
    return shown.sort((one, other) => one.position - other.position);
  }

  #place(index: number, row: Row, table: CellTable<Row, Column, Look>): void {
    this.index = index;
    this.element.style.top = `${index * table.rowHeight}px`;
    const look = table.describeRow(row, table.rows[index - 1]);
    const known = this.#look;
    this.#look = look;
    if (look.className !== known.className) this.element.className = look.className;
    if (this.#isLent) return;
    const { level } = look;
    this.element.ariaRowIndex = String(table.rowsBefore + index + 1);
    if (level !== known.level) this.element.ariaLevel = level ? String(level) : null;
    tellStates(this.element, look, known);
  }

  #cellFor(position: number, table: CellTable<Row, Column, Look>): Cell<Look> {
    const place = position % this.#cellCount;
    const known = this.#cells[place];
    if (known) return known;
    const cell = table.makeCell();
    this.#cells[place] = cell;
    this.element.append(cell.element);
    return cell;
  }
}
