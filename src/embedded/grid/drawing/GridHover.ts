import { getElementScale, getPointerPosition } from "../../../shared/ui/elementScale.ts";
import { findNearestPoint, formatPoint } from "../cells/sparklines.ts";
import type { GridPanes } from "./GridPanes.ts";

const SVG_NAMESPACE = "http://www.w3.org/2000/svg";
/** Shows the tooltip above the finger, which would otherwise cover it. */
const ABOVE_FINGER = "0 calc(-100% - 44px)";

/**
 * Highlights the row under the pointer, and shows the full text of the cell. In small charts, also shows the
 * value at the pointer.
 */
export class GridHover {
  readonly #panes: GridPanes;
  readonly #cross = document.createElementNS(SVG_NAMESPACE, "path");
  readonly #tip = document.createElement("div");
  #highlightedRows: readonly Element[] = [];

  constructor(panes: GridPanes) {
    this.#panes = panes;
    this.#cross.setAttribute("class", "sparkline-cross");
    this.#tip.className = "sparkline-tip";
  }

  readonly highlightRow = ({ target }: { readonly target: EventTarget }): void => {
    if (!(target instanceof Element)) return;
    const rows = this.#panes.listRowElements(target);
    // Scrolling can give the row new elements, which must be highlighted, too. So compare the elements, not
    // the row.
    const isSame =
      rows.length === this.#highlightedRows.length &&
      rows.every((row) => this.#highlightedRows.includes(row));
    if (!isSame) this.#highlight(rows);
    const cell = target.closest<HTMLElement>(".grid-cell");
    if (cell) cell.title = cell.textContent;
  };

  /**
   * Shows the value at the pointer in a small chart. Call this also when a finger touches the chart, because
   * there may be no further event.
   */
  readonly showChartValue = (
    event: Pick<PointerEvent, "target" | "clientX" | "clientY" | "pointerType">,
  ): void => {
    const { target, pointerType } = event;
    const cell = target instanceof Element ? target.closest(".is-sparkline") : undefined;
    const chart = cell?.querySelector("svg");
    const sparkline = cell ? this.#panes.findCell(cell)?.look?.sparkline : undefined;
    const { left = 0, top = 0 } = chart?.getBoundingClientRect() ?? {};
    const scale = cell ? getElementScale(cell) : 1;
    const [x, y] = cell ? getPointerPosition(event, cell) : [0, 0];
    const found = sparkline && findNearestPoint(sparkline, (x - left) / scale, (y - top) / scale);
    if (!found || !chart) {
      this.#hideChartValue();
      return;
    }
    this.#cross.setAttribute("d", found.crosshairPath);
    chart.append(this.#cross);
    this.#tip.textContent = formatPoint(found.point, sparkline.options);
    const grid = this.#panes.cells.element?.parentElement;
    const origin = grid?.getBoundingClientRect();
    this.#tip.style.left = `${(x - (origin?.left ?? 0)) / scale + 12}px`;
    this.#tip.style.top = `${(y - (origin?.top ?? 0)) / scale + 16}px`;
    this.#tip.style.translate = pointerType === "touch" ? ABOVE_FINGER : "";
    grid?.append(this.#tip);
  };

  readonly clear = (): void => {
    this.#highlight([]);
    this.#hideChartValue();
  };

  #highlight(rows: readonly Element[]): void {
    for (const row of this.#highlightedRows) row.removeAttribute("data-hovered");
    for (const row of rows) row.setAttribute("data-hovered", "");
    this.#highlightedRows = rows;
  }

  #hideChartValue(): void {
    this.#cross.remove();
    this.#tip.remove();
  }
}
