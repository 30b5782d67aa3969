import type { LayoutItem } from "./layoutItems.ts";

/** What columns and rows measure, in pixels. */
export interface GridShape {
  readonly width: number;
  readonly cols: number;
  readonly rowHeight: number;
  /** Cells can't be taken further down. */
  readonly maxRows: number;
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

/** From the first edge of a column or row to that of the next. */
export function stepsOf(shape: GridShape): readonly [x: number, y: number] {
  const { width, cols, rowHeight, margin, containerPadding } = shape;
  const columnWidth = (width - margin[0] * (cols - 1) - 2 * containerPadding[0]) / cols;
  return [columnWidth + margin[0], rowHeight + margin[1]];
}

/** Edges are rounded, not sizes, so that neighbours keep the same gap. */
export function pixelRectOf({ x, y, w, h }: LayoutItem, shape: GridShape): PixelRect {
  const { margin, containerPadding } = shape;
  const [column, row] = stepsOf(shape);
  const left = Math.round(x * column + containerPadding[0]);
  const top = Math.round(y * row + containerPadding[1]);
  const right = Math.round((x + w) * column - margin[0] + containerPadding[0]);
  const bottom = Math.round((y + h) * row - margin[1] + containerPadding[1]);
  return { left, top, width: right - left, height: bottom - top };
}

/** The nearest rectangle that lies within an area of this size. */
export function keepWithin(rect: PixelRect, area: Pick<PixelRect, "width" | "height">): PixelRect {
  return {
    ...rect,
    left: clamp(rect.left, 0, area.width - rect.width),
    top: clamp(rect.top, 0, area.height - rect.height),
  };
}

/** The column and row nearest to where a dragged cell is held. */
export function nearestPlace(
  { left, top }: PixelRect,
  { w, h }: LayoutItem,
  shape: GridShape,
): Pick<LayoutItem, "x" | "y"> {
  const [column, row] = stepsOf(shape);
  const x = Math.round((left - shape.containerPadding[0]) / column);
  const y = Math.round((top - shape.containerPadding[1]) / row);
  return { x: clamp(x, 0, shape.cols - w), y: clamp(y, 0, shape.maxRows - h) };
}

type Size = Pick<LayoutItem, "w" | "h">;

/** A cell never has less than one column and row, nor does it reach past the last ones. */
function limitsOf(
  item: LayoutItem,
  { cols, maxRows }: GridShape,
): readonly [least: Size, most: Size] {
  const { minW = 1, minH = 1, maxW = cols, maxH = Number.POSITIVE_INFINITY } = item;
  return [
    { w: Math.max(1, minW), h: Math.max(1, minH) },
    { w: Math.min(maxW, cols - item.x), h: Math.min(maxH, maxRows - item.y) },
  ];
}

/** The rectangle with a size that the cell may have. */
export function withinLimits(rect: PixelRect, item: LayoutItem, shape: GridShape): PixelRect {
  const [least, most] = limitsOf(item, shape).map((size) =>
    pixelRectOf({ ...item, ...size }, shape),
  ) as [PixelRect, PixelRect];
  const width = clamp(rect.width, least.width, most.width);
  return { ...rect, width, height: clamp(rect.height, least.height, most.height) };
}

/** The columns and rows that come nearest to the size to which a cell is drawn. */
export function nearestSize(rect: PixelRect, item: LayoutItem, shape: GridShape): Size {
  const [least, most] = limitsOf(item, shape);
  const [column, row] = stepsOf(shape);
  const w = Math.round((rect.width + shape.margin[0]) / column);
  const h = Math.round((rect.height + shape.margin[1]) / row);
  return { w: clamp(w, least.w, most.w), h: clamp(h, least.h, most.h) };
}

/** Of the whole grid, down to the end of this row. */
export function heightOf(rows: number, { rowHeight, margin, containerPadding }: GridShape): number {
  const gaps = Math.max(0, rows - 1) * margin[1];
  return rows * rowHeight + gaps + 2 * containerPadding[1];
}

function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(most, value));
}
