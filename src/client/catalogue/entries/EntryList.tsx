import { useVirtualizer, type Virtualizer } from "@tanstack/react-virtual";
import {
  type ReactNode,
  type RefObject,
  useCallback,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { isFocusLost } from "../../../shared/ui/focus.ts";
import { useStaleTapGuard } from "../../../shared/ui/lists/useStaleTapGuard.ts";
import { getRootFontSizePx } from "../../../shared/ui/textScale.ts";
import type { ViewMode } from "../Catalogue.ts";
import { addFolderToDuplicateNames } from "./addFolderToDuplicateNames.ts";
import { arrangeTiles, type ListSize } from "./arrangeTiles.ts";
import { EntryTile } from "./EntryTile.tsx";
import type { Entry } from "./entries.ts";
import { useScrollAnchor } from "./useScrollAnchor.ts";
import "./entry-list.css";

/**
 * The number of rows that are drawn above and below the visible part of the list. Without them, fast
 * scrolling would show gaps.
 */
const OVERSCAN = 3;
/** When the list scrolls faster than this, it shows no images. Otherwise, it would stutter. */
const FAST_SCROLL_PX_PER_MS = 1.5;
const IMAGE_DELAY_STEPS = 8;

type Props = {
  entries: readonly Entry[];
  viewMode: ViewMode;
  emptyState: ReactNode;
  /** The path of the entry that is highlighted. */
  highlightedPath?: string | undefined;
  /** Undefined unless the user is selecting entries. Each entry then has a checkbox. */
  selectedIds?: ReadonlySet<string> | undefined;
  /** The initial scroll position, in pixels. */
  scrollTop?: number;
  onScroll?: (scrollTop: number) => void;
  onOpen: (entry: Entry) => void;
  /** Called after a long press on an entry. If the function returns false, the press counts as a tap. */
  onLongPress: (entry: Entry, element: Element) => boolean;
  itemId: string;
  /** The name of the list for screen readers. */
  label: string;
  /**
   * If the focused element disappears, the list gets the focus. Keyboards and screen readers then continue
   * from there.
   */
  takesLostFocus?: boolean;
  /** Shown above the entries. Scrolls with them. */
  children?: ReactNode;
};

/**
 * A list of folders and dashboards. There may be thousands, so only those near the visible part exist in the
 * page.
 */
export function EntryList(props: Props) {
  const {
    entries: plainEntries,
    viewMode,
    emptyState,
    scrollTop = 0,
    highlightedPath,
    selectedIds,
    onScroll,
    onOpen,
    onLongPress,
    itemId,
    label,
    takesLostFocus,
    children,
  } = props;
  const entries = useMemo(() => addFolderToDuplicateNames(plainEntries), [plainEntries]);
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLUListElement>(null);
  const size = useListSize(list);
  useStaleTapGuard(scroller, entries);
  useLayoutEffect(() => {
    // When the focused element disappears, the page around this list may have taken the focus before the list
    // does.
    const isAround = document.activeElement?.contains(scroller.current);
    const isFree = isFocusLost() || (isAround && document.activeElement !== scroller.current);
    if (takesLostFocus && isFree) scroller.current?.focus({ preventScroll: true });
  });
  return (
    <section
      ref={scroller}
      tabIndex={-1}
      className="entry-scroller"
      aria-label={label}
      onScroll={({ currentTarget }) => onScroll?.(currentTarget.scrollTop)}
    >
      {children}
      <ul ref={list} className={`entries entries-${viewMode}`} data-item-id={itemId}>
        {size && entries.length > 0 && (
          <EntryTiles
            entries={entries}
            viewMode={viewMode}
            scroller={scroller}
            size={size}
            scrollTop={scrollTop}
            highlightedPath={highlightedPath}
            selectedIds={selectedIds}
            onLongPress={onLongPress}
            onOpen={onOpen}
          />
        )}
      </ul>
      {entries.length === 0 && emptyState}
    </section>
  );
}

type MeasuredSize = ListSize & {
  /** The height of `children`, which are above the list. */
  topPx: number;
};

/** Measures the list and the user's text size, and does so again when the list is resized. */
function useListSize(list: RefObject<HTMLElement | null>): MeasuredSize | undefined {
  const [size, setSize] = useState<MeasuredSize>();
  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const measure = () => {
      const widthPx = element.clientWidth;
      const remPx = getRootFontSizePx();
      if (widthPx > 0) setSize({ widthPx, remPx, topPx: element.offsetTop });
    };
    measure();
    const observer = new ResizeObserver(measure);
    for (const each of [element, element.previousElementSibling]) if (each) observer.observe(each);
    return () => observer.disconnect();
  }, [list]);
  return size;
}

/** The path alone isn't unique: a published and an unpublished dashboard can have the same one. */
const keyOf = ({ id, path }: Entry) => `${id} ${path}`;

type EntriesProps = {
  entries: readonly Entry[];
  viewMode: ViewMode;
  scroller: RefObject<HTMLElement | null>;
  size: MeasuredSize;
  scrollTop: number;
  highlightedPath: string | undefined;
  selectedIds: ReadonlySet<string> | undefined;
  onOpen: (entry: Entry) => void;
  onLongPress: (entry: Entry, element: Element) => boolean;
};

function EntryTiles(props: EntriesProps) {
  const {
    entries,
    viewMode,
    scroller,
    size,
    scrollTop,
    highlightedPath,
    selectedIds,
    onOpen,
    onLongPress,
  } = props;
  const { widthPx, remPx, topPx } = size;
  const { rows, gapPx } = useMemo(
    () => arrangeTiles(entries, viewMode, { widthPx, remPx }),
    [entries, viewMode, widthPx, remPx],
  );
  // Memoised, because the virtualizer calculates all rows again when it gets a new function.
  const getItemKey = useCallback(
    (index: number) => {
      const [first] = rows[index]?.entries ?? [];
      return first ? keyOf(first) : index;
    },
    [rows],
  );
  const { isScrollingFast, measureSpeed } = useFastScroll();
  const updateAnchor = useScrollAnchor(rows);
  const virtualizer = useVirtualizer({
    count: rows.length,
    estimateSize: (index) => rows[index]?.heightPx ?? 0,
    getScrollElement: () => scroller.current,
    getItemKey,
    gap: gapPx,
    initialOffset: scrollTop,
    overscan: OVERSCAN,
    scrollMargin: topPx,
    useFlushSync: false,
    onChange: (list) => {
      measureSpeed(list);
      updateAnchor(list);
    },
  });
  return (
    <>
      <li
        aria-hidden
        className="entries-extent"
        style={{ blockSize: virtualizer.getTotalSize() }}
      />
      {virtualizer.getVirtualItems().flatMap(({ index, start }) => {
        const row = rows[index];
        return row?.entries.map((entry, column) => (
          <EntryTile
            key={keyOf(entry)}
            entry={entry}
            viewMode={viewMode}
            isHighlighted={entry.path === highlightedPath}
            isSelected={selectedIds?.has(entry.id)}
            topPx={start - topPx}
            leftPx={column * (row.tileWidthPx + gapPx)}
            widthPx={row.tileWidthPx}
            heightPx={row.heightPx}
            isScrollingFast={isScrollingFast}
            delaySteps={(index + column) % IMAGE_DELAY_STEPS}
            onOpen={onOpen}
            onLongPress={onLongPress}
          />
        ));
      })}
    </>
  );
}

/**
 * Detects whether the list scrolls too fast to show images. Call `measureSpeed` each time the list has
 * scrolled.
 */
function useFastScroll() {
  const [isScrollingFast, setScrollingFast] = useState(false);
  const last = useRef({ offset: 0, time: 0 });
  const measureSpeed = ({ isScrolling, scrollOffset }: Virtualizer<HTMLElement, Element>) => {
    const [offset, time] = [scrollOffset ?? 0, performance.now()];
    const distance = Math.abs(offset - last.current.offset);
    const isFast = distance > FAST_SCROLL_PX_PER_MS * (time - last.current.time);
    last.current = { offset, time };
    setScrollingFast(isScrolling && isFast);
  };
  return { isScrollingFast, measureSpeed };
}
