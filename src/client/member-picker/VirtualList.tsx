import {
  type ReactNode,
  type RefObject,
  startTransition,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { useRovingTabIndex } from "../../shared/ui/choices/useRovingTabIndex.ts";
import { RowHeights } from "./RowHeights.ts";
import "./virtual-list.css";

const ROW_PX = 50;
/**
 * The number of rows that are drawn above and below the visible part, so that fast scrolling shows no gaps.
 */
const OVERSCAN = 6;

type Props = {
  label: string;
  itemId?: string;
  count: number;
  /** The data of the rows. As long as this is the same object, the list keeps its scroll position. */
  source: object;
  /** The last scroll position of each list, by its `source`. */
  scrollTops: WeakMap<object, number>;
  /** Draws a row as an element with the class `choice`. */
  children: (index: number) => ReactNode;
};

/** A list that only draws the rows around its visible part. Use it in a `PanelContent`, which scrolls it. */
export function VirtualList({ label, itemId, count, source, scrollTops, children }: Props) {
  const list = useRef<HTMLUListElement>(null);
  const lastScrollTop = useRef(0);
  useLayoutEffect(() => {
    const scroller = findScroller(list.current);
    const scrollTop = scrollTops.get(source);
    if (scroller && scrollTop !== undefined) scroller.scrollTop = scrollTop;
    // Use the last known position, because reading it from the element would force another layout.
    return () => void scrollTops.set(source, lastScrollTop.current);
  }, [source, scrollTops]);
  const [focusedRow, setFocusedRow] = useState(0);
  const { onFocus, onKeyDown } = useRovingTabIndex(list, ".choice");
  const { heights, inView, measureRow } = useVisibleRows(list, lastScrollTop);
  const drawn = rowRange(inView.first - OVERSCAN, inView.last + OVERSCAN);
  // Also draw the rows to which the keyboard can move the focus: those beside the focused row, and both ends
  // of the list.
  const reachableByKeyboard = [0, focusedRow - 1, focusedRow, focusedRow + 1, count - 1];
  const rows = [...new Set([...drawn, ...reachableByKeyboard])].filter(
    (row) => row >= 0 && row < count,
  );
  return (
    <ul
      ref={list}
      className="long-list"
      aria-label={label}
      data-item-id={itemId}
      style={{ blockSize: heights.offsetOfRow(count) }}
      onFocus={(event) => {
        const row = Number(event.target.closest<HTMLElement>("[data-index]")?.dataset.index ?? 0);
        const hasNeighbours = drawn.includes(row - 1) && drawn.includes(row + 1);
        // If the rows beside this one are already drawn, update the list later, so that a tap shows its
        // effect first.
        if (hasNeighbours) startTransition(() => setFocusedRow(row));
        else setFocusedRow(row);
        onFocus(event);
      }}
      onKeyDown={onKeyDown}
    >
      {rows
        .sort((one, other) => one - other)
        .map((row) => (
          <li
            key={row}
            ref={measureRow}
            className="long-list-row"
            data-index={row}
            aria-posinset={row + 1}
            aria-setsize={count}
            style={{ insetBlockStart: heights.offsetOfRow(row) }}
          >
            {children(row)}
          </li>
        ))}
    </ul>
  );
}

/**
 * Returns the visible rows and the heights of all rows. Pass `measureRow` to each row as its `ref`. Writes
 * the scroll position to `lastScrollTop`.
 */
function useVisibleRows(list: RefObject<Element | null>, lastScrollTop: RefObject<number>) {
  const [heights] = useState(() => new RowHeights(ROW_PX));
  const [inView, setInView] = useState({ first: 0, last: 0 });

  useLayoutEffect(() => {
    const scroller = findScroller(list.current);
    if (!scroller) return;
    const updateVisibleRows = () => {
      const { clientHeight, scrollTop } = scroller;
      lastScrollTop.current = scrollTop;
      const first = heights.rowAtOffset(scrollTop);
      const last = heights.rowAtOffset(scrollTop + clientHeight);
      setInView((now) => (now.first === first && now.last === last ? now : { first, last }));
    };
    updateVisibleRows();
    const resizing = new ResizeObserver(updateVisibleRows);
    resizing.observe(scroller);
    scroller.addEventListener("scroll", updateVisibleRows, { passive: true });
    return () => {
      resizing.disconnect();
      scroller.removeEventListener("scroll", updateVisibleRows);
    };
  }, [list, lastScrollTop, heights]);

  const [measureRow] = useState(() => {
    const observer = new ResizeObserver((entries) => {
      const scroller = findScroller(list.current);
      if (!scroller) return;
      const { scrollTop } = scroller;
      const changes = entries.map(({ target }) => {
        const { dataset, offsetHeight } = target as HTMLElement;
        const row = Number(dataset.index);
        const isAbove = heights.offsetOfRow(row) < scrollTop;
        return { isAbove, by: heights.setHeight(row, offsetHeight) };
      });
      if (changes.every(({ by }) => by === 0)) return;
      // Draw at once. Otherwise, the rows would overlap until the next frame.
      flushSync(() => setInView((now) => ({ ...now })));
      const shift = changes.reduce((sum, { by, isAbove }) => (isAbove ? sum + by : sum), 0);
      // If rows above the visible part have changed their heights, scroll by the difference, so that the
      // visible rows stay where they are.
      if (shift !== 0) scroller.scrollTop = scrollTop + shift;
    });
    return (row: HTMLElement | null) => {
      if (!row) return undefined;
      observer.observe(row);
      return () => observer.unobserve(row);
    };
  });
  return { heights, inView, measureRow };
}

function rowRange(first: number, last: number): number[] {
  return Array.from({ length: last - first + 1 }, (_, index) => first + index);
}

function findScroller(list: Element | null): Element | null {
  return list?.closest(".panel-content") ?? null;
}
