import type { Virtualizer } from "@tanstack/react-virtual";
import { useLayoutEffect, useRef } from "react";
import type { TileRow } from "./arrangeTiles.ts";
import type { Entry } from "./entries.ts";

type List = Virtualizer<HTMLElement, Element>;
type ScrollListener = (list: List) => void;

interface ScrollAnchor {
  readonly list: List;
  readonly entry: Entry;
  /** The distance from the upper edge of the visible part to the row of the entry. */
  readonly offsetPx: number;
}

/**
 * When a list gets another width or view mode, its entries move to other rows. This hook then scrolls the
 * list, so that its first visible entry stays at the same position on the screen. Call the returned function
 * each time the list has scrolled.
 */
export function useScrollAnchor(rows: readonly TileRow[]): ScrollListener {
  /** The first visible entry. Undefined while the list is scrolled to the top. */
  const anchor = useRef<ScrollAnchor>(undefined);
  /**
   * The scroll position that this hook has set. When the list reports it, the anchor stays the same, so that
   * turning the phone back restores the old scroll position.
   */
  const restoredScrollTop = useRef<number | null>(null);
  /** The width of the list when it got its current rows. */
  const width = useRef<number>(undefined);

  useLayoutEffect(() => {
    width.current = undefined;
    if (!anchor.current) return;
    const { list, entry, offsetPx } = anchor.current;
    const { scrollElement, measurementsCache } = list;
    const row = measurementsCache[rows.findIndex(({ entries }) => entries.includes(entry))];
    if (!scrollElement || !row) return;
    scrollElement.scrollTop = row.start - offsetPx;
    restoredScrollTop.current = scrollElement.scrollTop;
  }, [rows]);

  return (list) => {
    const { scrollOffset, scrollRect } = list;
    width.current ??= scrollRect?.width;
    // Ignore changes of the width. If the list is scrolled to its end, the browser may scroll it before the
    // entries have moved to their new rows.
    if (scrollRect?.width !== width.current || scrollOffset === restoredScrollTop.current) return;
    restoredScrollTop.current = null;
    anchor.current = scrollOffset ? findFirstVisible(list, rows, scrollOffset) : undefined;
  };
}

function findFirstVisible(
  list: List,
  rows: readonly TileRow[],
  offset: number,
): ScrollAnchor | undefined {
  const first = list.getVirtualItems().find(({ start }) => start >= offset);
  const entry = first && rows[first.index]?.entries[0];
  return entry && { list, entry, offsetPx: first.start - offset };
}
