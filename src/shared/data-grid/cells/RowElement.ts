import type { Cell } from "./Cell.ts";
import type { Range } from "./CellPane.ts";
import type { CellLook, CellTable, PaneColumn, RowLook } from "./CellTable.ts";

/** An element that shows one row after the other. */
export class RowElement<Row, Column extends PaneColumn, Look extends CellLook> {
  readonly element = document.createElement("grid-row");
  /** The column at position i is drawn by the cell i modulo their number. */
  readonly #cells: Cell<Look>[] = [];
  readonly #cellCount: number;
  #look: RowLook = { className: "", isSelected: false };
  /** The row's place in the table; below zero if nothing that it shows holds any more. */
  index = -1;

  constructor(cellCount: number, role: "row" | "none") {
    this.#cellCount = cellCount;
    this.element.role = role;
  }

  show(index: number, table: CellTable<Row, Column, Look>, { first, end }: Range): void {
    const row = table.rows[index];
    if (row === undefined) return;
    const isNew = index !== this.index;
    if (isNew) this.#place(index, row, table);
    for (let position = first; position < end; position++) {
      const column = table.columns[position];
      const cell = this.#cellFor(position, table);
      if (!column || (!isNew && cell.position === position)) continue;
      cell.show(column, table.describeCell(row, column));
      if (cell.position !== position) {
        cell.position = position;
        cell.element.ariaColIndex = String(table.columnsBefore + position + 1);
      }
    }
    if (!isNew) return;
    for (const cell of this.#cells) {
      if (cell && (cell.position < first || cell.position >= end)) cell.clear();
    }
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
    const shown = this.#cells.filter((cell) => cell && cell.position >= 0);
    return shown.sort((one, other) => one.position - other.position);
  }

  #place(index: number, row: Row, table: CellTable<Row, Column, Look>): void {
    this.index = index;
    this.element.style.top = `${index * table.rowHeight}px`;
    this.element.ariaRowIndex = String(table.rowsBefore + index + 1);
    const look = table.describeRow(row, table.rows[index - 1]);
    const { className, isSelected } = look;
    // Only one pane has the rows for screen readers; the others lend it their cells.
    const { level, isExpanded } = this.element.role === "row" ? look : {};
    const known = this.#look;
    if (level !== known.level) this.element.ariaLevel = level ? String(level) : null;
    if (isExpanded !== known.isExpanded) {
      this.element.ariaExpanded = isExpanded === undefined ? null : String(isExpanded);
    }
    if (className !== known.className) this.element.className = className;
    if (isSelected !== known.isSelected) this.element.ariaSelected = isSelected ? "true" : null;
    this.#look = { className, isSelected, level, isExpanded };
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
