import type { GridColumn } from "../columns/arrangeColumns.ts";
import type { CellLook, MemberSign } from "./describeCell.ts";

const NOTHING: CellLook = { text: "", className: "", sign: undefined, style: "" };

/** An element that shows one value after the other, and touches the page only where they differ. */
export class Cell {
  readonly element = document.createElement("div");
  readonly #text = document.createTextNode("");
  #arrow: HTMLElement | undefined;
  #name: HTMLElement | undefined;
  #className = "";
  #style = "";
  #sign: MemberSign | undefined;
  #column: GridColumn | undefined;
  /** The column's place in the table; below zero while the cell shows none. */
  position = -1;

  constructor() {
    this.element.append(this.#text);
  }

  show(column: GridColumn, { text, className, sign, style }: CellLook, isSelected: boolean): void {
    if (this.#text.data !== text) this.#text.data = text;
    if (sign || this.#sign) this.#mark(sign);
    const selected = isSelected ? " col-selected" : "";
    const classes = `grid-cell ${column.className}${selected} ${className}`;
    if (classes !== this.#className) this.element.className = this.#className = classes;
    if (column === this.#column && style === this.#style) return;
    this.element.style.cssText = `left:${column.left}px;width:${column.width}px;${style}`;
    this.element.role = column.dataIndex === "member" ? "rowheader" : "gridcell";
    this.#style = style;
    this.#column = column;
  }

  clear(): void {
    this.position = -1;
    if (this.#column) this.show(this.#column, NOTHING, false);
  }

  /** Members that have others below them get an arrow, and those above the row's own are greyed. */
  #mark(sign: MemberSign | undefined): void {
    if (sign?.arrow === this.#sign?.arrow && sign?.isActive === this.#sign?.isActive) return;
    this.#sign = sign;
    if (!sign) {
      this.element.replaceChildren(this.#text);
      return;
    }
    this.#name ??= document.createElement("span");
    this.#name.className = `expand-membername${sign.isActive ? " is-active" : ""}`;
    this.#name.append(this.#text);
    this.element.replaceChildren(this.#name);
    if (!sign.arrow) return;
    this.#arrow ??= document.createElement("span");
    this.#arrow.className = `expand-collapse-icon ${sign.arrow} is-active`;
    this.element.prepend(this.#arrow);
  }
}
