import type { CellLook, PaneColumn } from "./CellTable.ts";
import { NO_STATES, type RowStates, setAriaStates } from "./rowStates.ts";

/**
 * An element that is reused for different cells of a table. It only changes what differs between them.
 * Subclasses draw everything except the text in `drawParts`.
 */
export class Cell<Look extends CellLook = CellLook> {
  /** The style sheets of the surrounding page have no rules for an element with this name. */
  readonly element = document.createElement("grid-cell");
  protected readonly text = document.createTextNode("");
  #className = "";
  #style = "";
  #column: PaneColumn | undefined;
  #states = NO_STATES;
  /** The index of the column in the table, or -1 if the cell is empty. */
  columnIndex = -1;

  constructor() {
    this.element.append(this.text);
  }

  show(column: PaneColumn, look: Look): void {
    this.drawParts(look);
    this.#draw(column, look);
  }

  /**
   * Adds the states of the row to its header cell. The arrow keys lead from cell to cell, so screen readers
   * never announce the row itself.
   */
  setRowStates(states: RowStates): void {
    setAriaStates(this.element, states, this.#states);
    this.#states = states;
  }

  clear(): void {
    this.columnIndex = -1;
    if (!this.#column) return;
    this.setRowStates(NO_STATES);
    this.drawParts(undefined);
    this.#draw(this.#column, EMPTY_LOOK);
    // Otherwise, screen readers would count the empty cell.
    this.element.role = "none";
    this.#column = undefined;
  }

  /** Draws everything except the text. Without a look, the cell is empty. */
  protected drawParts(_look: Look | undefined): void {}

  #draw(column: PaneColumn, { text, className, style }: CellLook): void {
    if (this.text.data !== text) this.text.data = text;
    const classes = `grid-cell ${column.className} ${className}`;
    if (classes !== this.#className) this.element.className = this.#className = classes;
    if (column === this.#column && style === this.#style) return;
    const { style: drawn } = this.element;
    const [left, width] = [`${column.left}px`, `${column.width}px`];
    if (style !== this.#style || !this.#column) {
      drawn.cssText = `left:${left};width:${width};${style}`;
    } else {
      // If only the position has changed, don't set `cssText`. Otherwise, the browser would match all its
      // selectors again.
      drawn.left = left;
      drawn.width = width;
    }
    this.element.role = column.isRowHeader ? "rowheader" : "gridcell";
    this.#column = column;
    this.#style = style;
  }
}

const EMPTY_LOOK: CellLook = { text: "", className: "", style: "" };
