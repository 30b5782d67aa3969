import type { LayoutItem } from "./layoutItems.ts";

/** What columns and rows measure, in pixels. */
export interface GridShape {
  readonly width: number;
  readonly cols: number;
  readonly rowHeight: number;
  /** Between two cells, across and down. */
  readonly margin: readonly [x: number, y: number];
  /** Around all cells. */
  readonly containerPadding: readonly [x: number, y: number];
}

export interface PixelRect {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

type Area = Pick<LayoutItem, "x" | "y" | "w" | "h">;

/** From the first edge of a column or row to that of the next. */
function stepsOf(shape: GridShape): readonly [x: number, y: number] {
  const { width, cols, rowHeight, margin, containerPadding } = shape;
  const columnWidth = (width - margin[0] * (cols - 1) - 2 * containerPadding[0]) / cols;
  return [columnWidth + margin[0], rowHeight + margin[1]];
}

/** Edges are rounded, not sizes, so that neighbours keep the same gap. */
export function pixelRectOf({ x, y, w, h }: Area, shape: GridShape): PixelRect {
  const { margin, containerPadding } = shape;
  const [column, row] = stepsOf(shape);
  const left = Math.round(x * column + containerPadding[0]);
  const top = Math.round(y * row + containerPadding[1]);
  const right = Math.round((x + w) * column - margin[0] + containerPadding[0]);
  const bottom = Math.round((y + h) * row - margin[1] + containerPadding[1]);
  return { left, top, width: right - left, height: bottom - top };
}

/** Of the whole grid, down to the end of this row. */
export function heightOf(rows: number, { rowHeight, margin, containerPadding }: GridShape): number {
  const gaps = Math.max(0, rows - 1) * margin[1];
  return rows * rowHeight + gaps + 2 * containerPadding[1];
}
