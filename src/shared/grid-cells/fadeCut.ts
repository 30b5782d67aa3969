import type { PaneColumn } from "./CellTable.ts";

/** The part of a grid in which columns scroll, in pixels from the grid's upper left corner. */
interface ScrolledPart {
  readonly columns: readonly PaneColumn[];
  /** How far they have gone out of it to the left. */
  readonly offset: number;
  readonly start: number;
  readonly end: number;
  readonly top: number;
}

/** The most over which a figure fades out. */
const FADE_PX = 28;
/** A column of which less is out of sight still shows its whole figure. */
const PADDING_PX = 8;

/** Half a figure reads as another one. So those that an edge cuts in two fade out there. */
export function fadeCut(scroller: HTMLElement, part: ScrolledPart): void {
  const { columns, offset, start, end, top } = part;
  const far = offset + end - start;
  const cutAt = (edge: number) =>
    columns.find(({ left, width }) => left + PADDING_PX < edge && edge < left + width - PADDING_PX);
  const [first, last] = [cutAt(offset), cutAt(far)];
  const atStart = first ? Math.min(FADE_PX, first.left + first.width - offset) : 0;
  const atEnd = last ? Math.min(FADE_PX, far - last.left) : 0;
  const stops = [
    `#000 ${start}px, transparent 0, #000 ${start + atStart}px`,
    `#000 ${end - atEnd}px, transparent ${end}px, #000 0`,
  ];
  // Headers stay as they are: some of them stand right at the edge.
  const headers = `linear-gradient(#000, #000) 0 0 / 100% ${top}px no-repeat`;
  // The oldest browsers know it by this name alone.
  scroller.style.webkitMask =
    first || last ? `${headers}, linear-gradient(to right, ${stops})` : "";
}
