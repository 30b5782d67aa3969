import type { Viewport } from "../../../shared/grid-cells/CellPane.ts";
import { readRowHeader } from "../columns/rowHeaders.ts";
import type { HeaderSpan } from "./listHeaderSpans.ts";

/** Draws the row headers, which can span several rows. Only the visible ones have elements. */
export class RowHeaderPane {
  readonly #element: HTMLElement;
  #drawn = new Map<HeaderSpan, HTMLElement>();

  constructor(element: HTMLElement) {
    this.#element = element;
  }

  drawVisibleHeaders(
    spans: readonly HeaderSpan[],
    { top, height }: Viewport,
    rowHeight: number,
  ): void {
    const first = top / rowHeight - 4;
    const end = (top + height) / rowHeight + 4;
    const visible = spans.filter((span) => span.first < end && span.first + span.count > first);
    const drawn = new Map(
      visible.map((span) => [span, this.#drawn.get(span) ?? this.#draw(span, rowHeight)]),
    );
    for (const [span, element] of this.#drawn) if (!drawn.has(span)) element.remove();
    this.#drawn = drawn;
  }

  findSpan(target: Element): HeaderSpan | undefined {
    return [...this.#drawn].find(([, element]) => element.contains(target))?.[0];
  }

  listHeadersOfRow(row: number): readonly HTMLElement[] {
    return this.#list(({ first, isGroup }) => !isGroup && first === row);
  }

  /** The row headers that contain further headers, which are to their right. */
  get groupHeaders(): readonly HTMLElement[] {
    return this.#list(({ isGroup }) => isGroup);
  }

  #list(isWanted: (span: HeaderSpan) => boolean): readonly HTMLElement[] {
    return [...this.#drawn].filter(([span]) => isWanted(span)).map(([, element]) => element);
  }

  elementAt(row: number, column: number): HTMLElement | undefined {
    const columns = [...new Set([...this.#drawn.keys()].map((span) => span.column))];
    const wanted = columns.toSorted((one, other) => one.left - other.left)[column];
    const found = [...this.#drawn].find(
      ([span]) => span.column === wanted && span.first <= row && row < span.first + span.count,
    );
    return found?.[1];
  }

  #draw(
    { column, line, first, count, text, label, isGroup, menuClass }: HeaderSpan,
    rowHeight: number,
  ): HTMLElement {
    const element = document.createElement("div");
    const color = readRowHeader(line.row, column.def.colId, "color");
    element.className = "cell-span";
    element.role = isGroup ? "gridcell" : "rowheader";
    element.ariaLabel = label;
    element.style.cssText = `left:${column.left}px;width:${column.width}px;top:${first * rowHeight}px;height:${count * rowHeight}px`;
    element.style.color = String(color ?? "");
    const shown = document.createElement("span");
    shown.className = "cell-pre-left-padding";
    shown.textContent = text;
    element.append(shown);
    if (menuClass) {
      const menu = document.createElement("span");
      menu.className = menuClass;
      element.append(menu);
    }
    this.#element.append(element);
    return element;
  }
}
