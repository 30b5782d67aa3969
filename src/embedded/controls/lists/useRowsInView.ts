import { defaultRangeExtractor, type Range, useVirtualizer } from "@tanstack/react-virtual";
import { type RefCallback, useCallback } from "react";

interface Rows {
  readonly count: number;
  /** The estimated height of a row, which is used until the row has been drawn and measured. */
  readonly heightPx: number;
  /** The row with the focus, or -1. It is always drawn, and the list starts near it. */
  readonly current: number;
  readonly getScroller: () => Element | null;
  readonly roomPx: number;
}

interface DrawnRow {
  readonly index: number;
  /** The height of the rows above this one that are not drawn. */
  readonly gapPx: number;
}

/** For lists of thousands of rows: draws only those in view and a few around them. */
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
  /** The `ref` for each row. The row must also have its index in `data-index`. */
  const measured: RefCallback<Element> = virtualizer.measureElement;
  return { rows, gapBelowPx, measured };
}

function withRow(range: Range, row: number): number[] {
  const inView = defaultRangeExtractor(range);
  if (row < 0 || row >= range.count || inView.includes(row)) return inView;
  return [...inView, row].sort((one, next) => one - next);
}
