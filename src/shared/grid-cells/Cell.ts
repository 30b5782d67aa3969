import type { CellLook, PaneColumn } from "./CellTable.ts";
import { NO_STATES, type RowStates, tellStates } from "./rowStates.ts";

/**
 * An element that shows one value after the other, and touches the page only where they differ.
 * Cells with more than a text in them say what that is in `drawParts`.
 */
export class Cell<Look extends CellLook = CellLook> {
  /** Pages around a grid have no styles for elements of this name. */
  readonly element = document.createElement("grid-cell");
  protected readonly text = document.createTextNode("");
  #className = "";
  #style = "";
  #column: PaneColumn | undefined;
  #states = NO_STATES;
  /** The column's place in the table; below zero while the cell shows none. */
  position = -1;

  constructor() {
    this.element.append(this.text);
  }

  show(column: PaneColumn, look: Look): void {
    this.drawParts(look);
    this.#draw(column, look);
  }

  /** Keys stop at cells, so the name of a row tells what holds for all of it. */
  tellRow(states: RowStates): void {
    tellStates(this.element, states, this.#states);
    this.#states = states;
  }

  clear(): void {
    this.position = -1;
    if (!this.#column) return;
    this.tellRow(NO_STATES);
    this.drawParts(undefined);
    this.#draw(this.#column, NOTHING);
    // Screen readers would count it among the cells of its row.
    this.element.role = "none";
    this.#column = undefined;
  }

  /** Without a look, there is nothing to show. */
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
      // Where only these two change, the browser need not match its selectors anew.
      drawn.left = left;
      drawn.width = width;
    }
    this.element.role = column.isRowHeader ? "rowheader" : "gridcell";
    this.#column = column;
    this.#style = style;
  }
}

const NOTHING: CellLook = { text: "", className: "", style: "" };
