import type { Virtualizer } from "@tanstack/react-virtual";
import { useLayoutEffect, useRef } from "react";
import type { Entry } from "./entries.ts";
import type { TileRow } from "./tiles.ts";

type List = Virtualizer<HTMLElement, Element>;

interface Held {
  readonly list: List;
  readonly entry: Entry;
  /** How far below the upper rim of the list its row begins. */
  readonly belowPx: number;
}

/**
 * In another width or look, the entries stand in other rows. The first one in view stays where it is on
 * the screen. Gives what is to be told whenever the list has moved.
 */
export function useHeldEntry(rows: readonly TileRow[]): (list: List) => void {
  /** None at the top, where a list begins in any width. */
  const held = useRef<Held>(undefined);
  /** Where the list was put for that. Until its user goes on from there, turning back undoes it. */
  const putAt = useRef<number | null>(null);
  /** How wide the list is with these rows. */
  const width = useRef<number>(undefined);

  useLayoutEffect(() => {
    width.current = undefined;
    if (!held.current) return;
    const { list, entry, belowPx } = held.current;
    const { scrollElement, measurementsCache } = list;
    const place = measurementsCache[rows.findIndex(({ entries }) => entries.includes(entry))];
    if (!scrollElement || !place) return;
    scrollElement.scrollTop = place.start - belowPx;
    putAt.current = scrollElement.scrollTop;
  }, [rows]);

  return (list) => {
    const { scrollOffset, scrollRect } = list;
    width.current ??= scrollRect?.width;
    // In another width, the browser moves a list that ends there before the entries have their new rows.
    if (scrollRect?.width !== width.current || scrollOffset === putAt.current) return;
    putAt.current = null;
    held.current = scrollOffset ? findFirst(list, rows, scrollOffset) : undefined;
  };
}

function findFirst(list: List, rows: readonly TileRow[], offset: number): Held | undefined {
  const first = list.getVirtualItems().find(({ start }) => start >= offset);
  const entry = first && rows[first.index]?.entries[0];
  return entry && { list, entry, belowPx: first.start - offset };
}
