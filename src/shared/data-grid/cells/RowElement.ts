import { classNames } from "../../ui/classNames.ts";
import type { GridRow } from "../gridData.ts";
import { ROW_HEIGHT } from "../sizes.ts";
import { Cell } from "./Cell.ts";
import type { CellTable, Range } from "./CellPane.ts";
import { describeCell } from "./describeCell.ts";

/** An element that shows one row after the other. */
export class RowElement {
  readonly element = document.createElement("div");
  /** The column at position i is drawn by the cell i modulo their number. */
  readonly #cells: Cell[] = [];
  readonly #cellCount: number;
  #className = "";
  /** The row's place in the table; below zero if nothing that it shows holds any more. */
  index = -1;

  constructor(cellCount: number, role: "row" | "none") {
    this.#cellCount = cellCount;
    this.element.role = role;
  }

  show(index: number, table: CellTable, { first, end }: Range): void {
    const row = table.rows[index];
    if (!row) return;
    const isNew = index !== this.index;
    if (isNew) this.#place(index, row, table);
    for (let position = first; position < end; position++) {
      const column = table.columns[position];
      const cell = this.#cellFor(position);
      if (!column || (!isNew && cell.position === position)) continue;
      const look = describeCell(row, column.header, table.canExpand);
      cell.show(column, look, column.dataIndex === table.selectedColumn);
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
  cellAt(position: number): Cell | undefined {
    const cell = this.#cells[position % this.#cellCount];
    return cell?.position === position ? cell : undefined;
  }

  cellWith(target: Element): Cell | undefined {
    return this.#cells.find((cell) => cell?.element.contains(target));
  }

  /** The cells on show from left to right, whatever the order of their elements. */
  listCells(): readonly Cell[] {
    const shown = this.#cells.filter((cell) => cell && cell.position >= 0);
    return shown.sort((one, other) => one.position - other.position);
  }

  #place(index: number, row: GridRow, table: CellTable): void {
    this.index = index;
    this.element.style.top = `${index * ROW_HEIGHT}px`;
    this.element.ariaRowIndex = String(table.rowsBefore + index + 1);
    if (table.canExpand) this.#describeLevel(row);
    const isSelected = table.isSelected(row);
    const previous = table.rows[index - 1];
    const isSummary = table.isSummary(row);
    const className = classNames(
      "grid-row",
      row.rowType && `gridrow-${row.rowType}`,
      isSummary && "grid-summary",
      isSummary && previous && !table.isSummary(previous) && "is-first",
      isSelected && "orvane-selected",
    );
    if (className === this.#className) return;
    this.element.className = this.#className = className;
    this.element.ariaSelected = isSelected ? "true" : null;
  }

  #describeLevel({ groupBy, leaf, isExpanded }: GridRow): void {
    this.element.ariaLevel = groupBy === undefined ? null : String(groupBy);
    this.element.ariaExpanded = leaf === false ? String(isExpanded === true) : null;
  }

  #cellFor(position: number): Cell {
    const place = position % this.#cellCount;
    const known = this.#cells[place];
    if (known) return known;
    const cell = new Cell();
    this.#cells[place] = cell;
    this.element.append(cell.element);
    return cell;
  }
}
