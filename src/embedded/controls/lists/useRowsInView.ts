import { defaultRangeExtractor, type Range, useVirtualizer } from "@tanstack/react-virtual";
import { type RefCallback, useCallback } from "react";

interface Rows {
  readonly count: number;
  /** How high most of them are. All that are drawn are measured. */
  readonly heightPx: number;
  /** The row where the keyboard is, which is always there. The list begins around it. */
  readonly current: number;
  /** What they scroll in, and how high that is at first. */
  readonly getScroller: () => Element | null;
  readonly roomPx: number;
}

interface DrawnRow {
  readonly index: number;
  /** How much room rows take that lie before it and aren't drawn. */
  readonly gapPx: number;
}

/** Of thousands of rows, only those around the visible part exist in the page. */
export function useRowsInView({ count, heightPx, current, getScroller, roomPx }: Rows) {
  const virtualizer = useVirtualizer<Element, Element>({
    count,
    estimateSize: () => heightPx,
    getScrollElement: getScroller,
    initialRect: { width: 0, height: roomPx },
    initialOffset: Math.max(0, current * heightPx - roomPx / 2),
    rangeExtractor: useCallback((range: Range) => withRow(range, current), [current]),
    overscan: 5,
    useFlushSync: false,
  });
  const drawn = virtualizer.getVirtualItems();
  const rows = drawn.map(
    ({ index, start }, place): DrawnRow => ({
      index,
      gapPx: start - (drawn[place - 1]?.end ?? 0),
    }),
  );
  const gapBelowPx = virtualizer.getTotalSize() - (drawn.at(-1)?.end ?? 0);
  /** The `ref` of each row, which has its place as `data-index`. */
  const measured: RefCallback<Element> = virtualizer.measureElement;
  return { rows, gapBelowPx, measured };
}

function withRow(range: Range, row: number): number[] {
  const inView = defaultRangeExtractor(range);
  if (row < 0 || row >= range.count || inView.includes(row)) return inView;
  return [...inView, row].sort((one, next) => one - next);
}
