import { defaultRangeExtractor, type Range, useVirtualizer } from "@tanstack/react-virtual";
import { type RefCallback, useCallback } from "react";

interface RowOptions {
  readonly count: number;
  /** The estimated height of a row, which is used until the row has been drawn and measured. */
  readonly estimatedRowPx: number;
  /** The row with the focus, or -1. It is always drawn, and the list starts near it. */
  readonly focusedIndex: number;
  readonly getScroller: () => Element | null;
  readonly estimatedListPx: number;
}

interface DrawnRow {
  readonly index: number;
  /** The height of the rows above this one that are not drawn. */
  readonly gapPx: number;
}

/** For lists of thousands of rows: draws only those in view and a few around them. */
export function useRowsInView({
  count,
  estimatedRowPx,
  focusedIndex,
  getScroller,
  estimatedListPx,
}: RowOptions) {
  const virtualizer = useVirtualizer<Element, Element>({
    count,
    estimateSize: () => estimatedRowPx,
    getScrollElement: getScroller,
    initialRect: { width: 0, height: estimatedListPx },
    initialOffset: Math.max(0, focusedIndex * estimatedRowPx - estimatedListPx / 2),
    rangeExtractor: useCallback((range: Range) => withRow(range, focusedIndex), [focusedIndex]),
    overscan: 5,
    useFlushSync: false,
  });
  const drawnRows = virtualizer.getVirtualItems();
  const rows = drawnRows.map(
    ({ index, start }, position): DrawnRow => ({
      index,
      gapPx: start - (drawnRows[position - 1]?.end ?? 0),
    }),
  );
  const gapBelowPx = virtualizer.getTotalSize() - (drawnRows.at(-1)?.end ?? 0);
  /** The `ref` for each row. The row must also have its index in `data-index`. */
  const measureRow: RefCallback<Element> = virtualizer.measureElement;
  return { rows, gapBelowPx, measured: measureRow };
}

function withRow(range: Range, row: number): number[] {
  const inView = defaultRangeExtractor(range);
  if (row < 0 || row >= range.count || inView.includes(row)) return inView;
  return [...inView, row].sort((one, next) => one - next);
}
