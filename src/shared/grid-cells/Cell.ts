import type { CellLook, PaneColumn } from "./CellTable.ts";
import { NO_STATES, type RowStates, setAriaStates } from "./rowStates.ts";

/**
 * An element that is reused for different cells of a table. To show another cell, it changes only what is
 * different there. Subclasses can add icons and other parts in `drawParts`.
 */
export class Cell<Look extends CellLook = CellLook> {
  /** A custom element, because the style sheets of the host page have no rules for it. */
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
   * Sets the ARIA states of the row on its header cell. The arrow keys lead from cell to cell, so screen
   * readers never read the row itself.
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

  /** Draws icons and everything else except the text. If `_look` is undefined, removes them. */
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
      // If only the position has changed, don't set `cssText`, because the browser would then match all its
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
