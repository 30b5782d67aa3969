import type { BreakpointConfig } from "./breakpoints.ts";

/** Where a widget stands at one breakpoint, in columns and rows. */
export interface LayoutConfig {
  readonly breakpointName?: string;
  readonly position?: { readonly x?: number; readonly y?: number };
  readonly size?: { readonly width?: number; readonly height?: number };
}

export interface CellToPlace {
  /** The widget's places, one for each breakpoint. */
  readonly layoutConfig: readonly LayoutConfig[];
  /** Rows are made higher until the cell has this height. */
  readonly leastHeight: number;
}

/** In pixels from the corner of the grid. */
interface Place {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

interface PlacedCells {
  readonly places: readonly Place[];
  /** Of the whole grid. */
  readonly height: number;
}

/** Lays cells out for one breakpoint, in a grid of this width. */
export function placeCells(
  cells: readonly CellToPlace[],
  config: BreakpointConfig,
  gridWidth: number,
): PlacedCells {
  const { cols = 1, margin, containerPadding } = config;
  const [gap, padding] = [margin?.x ?? 0, containerPadding?.x ?? 0];
  const columnWidth = (gridWidth - gap * (cols - 1) - 2 * padding) / cols;
  const inUnits = cells.map((cell) => findUnits(cell, config));
  const lines = findLines(inUnits, config);
  const lineAt = (row: number) => lines.get(row) ?? 0;
  const rowGap = margin?.y ?? 0;
  const places = inUnits.map(({ x, y, width, height }) => {
    const left = Math.round((columnWidth + gap) * x + padding);
    const right = Math.round((columnWidth + gap) * (x + width) - gap + padding);
    const top = Math.round(lineAt(y));
    const bottom = Math.round(lineAt(y + height) - rowGap);
    return { left, top, width: right - left, height: bottom - top };
  });
  const bottom = Math.max(0, ...places.map(({ top, height }) => top + height));
  return { places, height: bottom + (containerPadding?.y ?? 0) };
}

interface Units {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly leastHeight: number;
}

/** A widget without a place of its own at this breakpoint stands in the first corner. */
function findUnits({ layoutConfig, leastHeight }: CellToPlace, config: BreakpointConfig): Units {
  const place = layoutConfig.findLast(({ breakpointName }) => breakpointName === config.name);
  const { position, size } = place ?? {};
  const { cols = 1 } = config;
  const width = Math.min(size?.width ?? 1, cols);
  const x = Math.min(position?.x ?? 0, cols - width);
  return { x, y: position?.y ?? 0, width, height: size?.height ?? 1, leastHeight };
}

/**
 * How far down the rows begin at which cells start or end. What makes one cell higher moves all
 * that lies below it, so that cells side by side stay in line.
 */
function findLines(cells: readonly Units[], config: BreakpointConfig): ReadonlyMap<number, number> {
  const { rowHeight = 1, margin, containerPadding } = config;
  const gap = margin?.y ?? 0;
  const rows = [...new Set(cells.flatMap(({ y, height }) => [y, y + height]))];
  const lines = new Map<number, number>();
  let [lastRow, last] = [0, containerPadding?.y ?? 0];
  for (const row of rows.sort((one, other) => one - other)) {
    const ending = cells.filter(({ y, height }) => height > 0 && y + height === row);
    const needed = ending.map(({ y, leastHeight }) => (lines.get(y) ?? 0) + leastHeight + gap);
    last = Math.max(last + (row - lastRow) * (rowHeight + gap), ...needed);
    lastRow = row;
    lines.set(row, last);
  }
  return lines;
}
