import { defaultRangeExtractor, type Range, useVirtualizer } from "@tanstack/react-virtual";
import { type ReactNode, useCallback, useLayoutEffect, useRef, useState } from "react";
import { useOneStop } from "../ui/choices/useOneStop.ts";
import "./long-list.css";

const ROW_PX = 50;
/** Rows that are drawn beyond each rim, so that a flick of the finger meets no gaps. */
const OVERSCAN = 6;

type Props = {
  label: string;
  count: number;
  /** The same function as long as the rows are the same. */
  keyOf: (index: number) => string;
  /** What the rows are made of. As long as it is the same, the list keeps its place. */
  of: object;
  /** How far each list was scrolled when it went. */
  places: WeakMap<object, number>;
  /** Draws a row, a `.choice`. */
  children: (index: number) => ReactNode;
};

/** Rows of which only those around the visible part exist in the page. It stands in a `PanelContent`. */
export function LongList({ label, count, keyOf, of, places, children }: Props) {
  const list = useRef<HTMLUListElement>(null);
  useLayoutEffect(() => {
    const scroller = scrollerOf(list.current);
    return () => void places.set(of, scroller?.scrollTop ?? 0);
  }, [of, places]);
  const [focused, setFocused] = useState(0);
  const { onFocus, onKeyDown } = useOneStop(list, ".choice");
  // The keyboard goes from the focused row to those beside it and to both ends.
  const rangeExtractor = useCallback(
    (range: Range) => {
      const reached = [0, focused - 1, focused, focused + 1, count - 1];
      const rows = new Set([...defaultRangeExtractor(range), ...reached]);
      return [...rows].filter((row) => row >= 0 && row < count).sort((one, other) => one - other);
    },
    [focused, count],
  );
  const virtualizer = useVirtualizer({
    count,
    estimateSize: () => ROW_PX,
    getItemKey: keyOf,
    getScrollElement: () => scrollerOf(list.current),
    initialOffset: () => places.get(of) ?? 0,
    overscan: OVERSCAN,
    rangeExtractor,
    useFlushSync: false,
  });
  return (
    <ul
      ref={list}
      className="long-list"
      aria-label={label}
      style={{ blockSize: virtualizer.getTotalSize() }}
      onFocus={(event) => {
        const row = event.target.closest<HTMLElement>("[data-index]");
        setFocused(Number(row?.dataset.index ?? 0));
        onFocus(event);
      }}
      onKeyDown={onKeyDown}
    >
      {virtualizer.getVirtualItems().map(({ index, key, start }) => (
        <li
          key={key}
          ref={virtualizer.measureElement}
          className="long-list-row"
          data-index={index}
          aria-posinset={index + 1}
          aria-setsize={count}
          style={{ insetBlockStart: start }}
        >
          {children(index)}
        </li>
      ))}
    </ul>
  );
}

function scrollerOf(list: Element | null): Element | null {
  return list?.closest(".panel-content") ?? null;
}
