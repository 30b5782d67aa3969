import type { Cell } from "./Cell.ts";
import type { IndexRange } from "./CellPane.ts";
import type { CellLook, CellTable, PaneColumn, RowLook } from "./CellTable.ts";
import { NO_STATES, setAriaStates } from "./rowStates.ts";

/** An element that is reused for different rows of a table. */
export class RowElement<Row, Column extends PaneColumn, Look extends CellLook> {
  readonly element = document.createElement("grid-row");
  /** The cell at `position % #cellCount` shows the column at this position. */
  readonly #cells: Cell<Look>[] = [];
  readonly #cellCount: number;
  #look: RowLook = { className: "", isSelected: false };
  #isHidden = false;
  /** The index of the row in the table, or -1 if the whole row must be drawn again. */
  index = -1;

  /**
   * Whether this row only adds cells to the same row in another pane. Screen readers then ignore the row
   * itself.
   */
  readonly #hasRowInOtherPane: boolean;

  constructor(cellCount: number, hasRowInOtherPane: boolean) {
    this.#cellCount = cellCount;
    this.#hasRowInOtherPane = hasRowInOtherPane;
    this.element.role = hasRowInOtherPane ? "none" : "row";
  }

  showRow(index: number, table: CellTable<Row, Column, Look>, range: IndexRange): void {
    const row = table.rows[index];
    if (row === undefined) return;
    if (this.#isHidden) this.setAriaHidden(false);
    const { first, end } = range;
    const isNew = index !== this.index;
    if (isNew) this.#drawRowAttributes(index, row, table);
    for (let position = first; position < end; position++) {
      const column = table.columns[position];
      const cell = this.#getOrCreateCell(position, table);
      if (!column || (!isNew && cell.columnIndex === position)) continue;
      const look = table.describeCell(row, column);
      if (look) cell.show(column, look);
      cell.setRowStates(column.isRowHeader ? this.#look : NO_STATES);
      if (cell.columnIndex !== position) {
        cell.columnIndex = position;
        cell.element.ariaColIndex = String(table.columnsBefore + position + 1);
      }
    }
    if (isNew) this.clearCellsOutside(range);
  }

  /** Empties the cells of all columns outside of this range. */
  clearCellsOutside({ first, end }: IndexRange): void {
    for (const cell of this.#cells) {
      if (cell && (cell.columnIndex < first || cell.columnIndex >= end)) cell.clear();
    }
  }

  /** Hides the row from screen readers, or shows it again. */
  setAriaHidden(isHidden: boolean): void {
    if (isHidden === this.#isHidden) return;
    this.#isHidden = isHidden;
    this.element.ariaHidden = isHidden ? "true" : null;
  }

  /** Returns undefined if the column is not drawn. */
  cellAt(position: number): Cell<Look> | undefined {
    const cell = this.#cells[position % this.#cellCount];
    return cell?.columnIndex === position ? cell : undefined;
  }

  cellContaining(target: Element): Cell<Look> | undefined {
    return this.#cells.find((cell) => cell?.element.contains(target));
  }

  /** Returns the drawn cells from left to right, although their elements may have another order. */
  listCells(): readonly Cell<Look>[] {
    const shown = this.#cells.filter((cell) => cell.columnIndex >= 0);
    return shown.sort((one, other) => one.columnIndex - other.columnIndex);
  }

  #drawRowAttributes(index: number, row: Row, table: CellTable<Row, Column, Look>): void {
    this.index = index;
    this.element.style.top = `${index * table.rowHeight}px`;
    const look = table.describeRow(row, table.rows[index - 1]);
    const previousLook = this.#look;
    this.#look = look;
    if (look.className !== previousLook.className) this.element.className = look.className;
    if (this.#hasRowInOtherPane) return;
    const { level } = look;
    this.element.ariaRowIndex = String(table.rowsBefore + index + 1);
    if (level !== previousLook.level) this.element.ariaLevel = level ? String(level) : null;
    setAriaStates(this.element, look, previousLook);
  }

  #getOrCreateCell(position: number, table: CellTable<Row, Column, Look>): Cell<Look> {
    const slot = position % this.#cellCount;
    const existingCell = this.#cells[slot];
    if (existingCell) return existingCell;
    const cell = table.makeCell();
    this.#cells[slot] = cell;
    this.element.append(cell.element);
    return cell;
  }
}
