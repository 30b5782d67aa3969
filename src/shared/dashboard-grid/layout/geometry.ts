import type { LayoutItem } from "./layoutItems.ts";

/**
 * The measures of a grid, from which the positions of its cells are calculated. All lengths are in pixels.
 */
export interface GridMetrics {
  readonly width: number;
  readonly cols: number;
  readonly rowHeight: number;
  /** The user can't move cells below this row. */
  readonly maxRows: number;
  /** Between two cells. */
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

/** Returns the distances between the left edges of two columns, and between the top edges of two rows. */
export function getCellSizeWithMargin(metrics: GridMetrics): readonly [x: number, y: number] {
  const { width, cols, rowHeight, margin, containerPadding } = metrics;
  const columnWidth = (width - margin[0] * (cols - 1) - 2 * containerPadding[0]) / cols;
  return [columnWidth + margin[0], rowHeight + margin[1]];
}

/**
 * Returns the position of a cell in pixels. Rounds its edges, not its size, so that all gaps between cells
 * are equal.
 */
export function pixelRectOf({ x, y, w, h }: LayoutItem, metrics: GridMetrics): PixelRect {
  const { margin, containerPadding } = metrics;
  const [column, row] = getCellSizeWithMargin(metrics);
  const left = Math.round(x * column + containerPadding[0]);
  const top = Math.round(y * row + containerPadding[1]);
  const right = Math.round((x + w) * column - margin[0] + containerPadding[0]);
  const bottom = Math.round((y + h) * row - margin[1] + containerPadding[1]);
  return { left, top, width: right - left, height: bottom - top };
}

/** Moves a rectangle so that it is within an area that starts at 0, 0. */
export function moveIntoArea(
  rect: PixelRect,
  area: Pick<PixelRect, "width" | "height">,
): PixelRect {
  return {
    ...rect,
    left: clamp(rect.left, 0, area.width - rect.width),
    top: clamp(rect.top, 0, area.height - rect.height),
  };
}

/** Returns the column and row in which a cell would be if the user released it at this position. */
export function nearestPosition(
  { left, top }: PixelRect,
  { w, h }: LayoutItem,
  metrics: GridMetrics,
): Pick<LayoutItem, "x" | "y"> {
  const [column, row] = getCellSizeWithMargin(metrics);
  const x = Math.round((left - metrics.containerPadding[0]) / column);
  const y = Math.round((top - metrics.containerPadding[1]) / row);
  return { x: clamp(x, 0, metrics.cols - w), y: clamp(y, 0, metrics.maxRows - h) };
}

type Size = Pick<LayoutItem, "w" | "h">;

/** Returns the smallest and the largest size that a cell can have within the grid. */
function sizeLimitsOf(
  item: LayoutItem,
  { cols, maxRows }: GridMetrics,
): readonly [least: Size, most: Size] {
  const { minW = 1, minH = 1, maxW = cols, maxH = Number.POSITIVE_INFINITY } = item;
  return [
    { w: Math.max(1, minW), h: Math.max(1, minH) },
    { w: Math.min(maxW, cols - item.x), h: Math.min(maxH, maxRows - item.y) },
  ];
}

/** Makes the rectangle smaller or larger if the cell can't have its size. */
export function limitToAllowedSize(
  rect: PixelRect,
  item: LayoutItem,
  metrics: GridMetrics,
): PixelRect {
  const [min, max] = sizeLimitsOf(item, metrics).map((size) =>
    pixelRectOf({ ...item, ...size }, metrics),
  ) as [PixelRect, PixelRect];
  const width = clamp(rect.width, min.width, max.width);
  return { ...rect, width, height: clamp(rect.height, min.height, max.height) };
}

/** Returns the number of columns and rows that is nearest to the size of the rectangle. */
export function nearestSize(rect: PixelRect, item: LayoutItem, metrics: GridMetrics): Size {
  const [min, max] = sizeLimitsOf(item, metrics);
  const [column, row] = getCellSizeWithMargin(metrics);
  const w = Math.round((rect.width + metrics.margin[0]) / column);
  const h = Math.round((rect.height + metrics.margin[1]) / row);
  return { w: clamp(w, min.w, max.w), h: clamp(h, min.h, max.h) };
}

export function gridHeight(
  rows: number,
  { rowHeight, margin, containerPadding }: GridMetrics,
): number {
  const gaps = Math.max(0, rows - 1) * margin[1];
  return rows * rowHeight + gaps + 2 * containerPadding[1];
}

function clamp(value: number, min: number, max: number): number {
  return Math.max(min, Math.min(max, value));
}
