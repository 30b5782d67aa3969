import type { PaneColumn } from "./CellTable.ts";

/** The part of a grid whose columns scroll, in pixels from the top left corner of the grid. */
export interface ScrolledPart {
  readonly columns: readonly PaneColumn[];
  /** How far the columns are scrolled to the left. */
  readonly offset: number;
  readonly start: number;
  readonly end: number;
  readonly top: number;
}

/** The width over which a figure fades out at the edge. */
const FADE_PX = 28;
/**
 * If the edge of the view cuts off less than this, only padding is hidden, and the figure is still complete.
 */
const PADDING_PX = 8;

/**
 * Fades out figures that are cut off at the edges of the view. Otherwise, users could read half a figure as a
 * whole one.
 */
export function fadeCutOffCells(scroller: HTMLElement, part: ScrolledPart): void {
  const { columns, offset, start, end, top } = part;
  const offsetAtEnd = offset + end - start;
  const findCutOffColumn = (edge: number) =>
    columns.find(({ left, width }) => left + PADDING_PX < edge && edge < left + width - PADDING_PX);
  const [first, last] = [findCutOffColumn(offset), findCutOffColumn(offsetAtEnd)];
  const startFadePx = first ? Math.min(FADE_PX, first.left + first.width - offset) : 0;
  const endFadePx = last ? Math.min(FADE_PX, offsetAtEnd - last.left) : 0;
  const stops = [
    `#000 ${start}px, transparent 0, #000 ${start + startFadePx}px`,
    `#000 ${end - endFadePx}px, transparent ${end}px, #000 0`,
  ];
  // Don't fade the headers. The texts of some are right at the edge.
  const headers = `linear-gradient(#000, #000) 0 0 / 100% ${top}px no-repeat`;
  // The oldest supported browsers only know the property with this prefix.
  scroller.style.webkitMask =
    first || last ? `${headers}, linear-gradient(to right, ${stops})` : "";
}
