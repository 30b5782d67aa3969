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
import { readRemPx } from "../../../shared/ui/textScale.ts";
import type { Look } from "../Catalogue.ts";
import { addFolderNotes } from "./addFolderNotes.ts";
import { EntryTile } from "./EntryTile.tsx";
import type { Entry } from "./entries.ts";
import { arrange, type Room } from "./tiles.ts";
import { useScrollAnchor } from "./useScrollAnchor.ts";
import "./entry-list.css";

/** The number of rows that are drawn beyond each edge. Without them, fast scrolling would show gaps. */
const OVERSCAN = 3;
/** When the list scrolls faster than this, it shows no images. Otherwise, it would stutter. */
const FAST_SCROLL_PX_PER_MS = 1.5;
const TURNS = 8;

type Props = {
  entries: readonly Entry[];
  look: Look;
  empty: ReactNode;
  /** The path of the highlighted entry. */
  selectedPath?: string | undefined;
  /** Undefined unless the user is selecting entries. Each entry then has a checkbox. */
  chosen?: ReadonlySet<string> | undefined;
  /** The initial scroll position, in pixels. */
  scrollTop?: number;
  onScroll?: (scrollTop: number) => void;
  onOpen: (entry: Entry) => void;
  /** Called after a long press on an entry. If the function returns false, the press counts as a tap. */
  onHold: (entry: Entry, element: Element) => boolean;
  itemId: string;
  /** The name of the list for screen readers. */
  label: string;
  /**
   * If the focused element disappears, the list gets the focus. Keyboards and screen readers then continue
   * from there.
   */
  takesFocus?: boolean;
  /** Shown above the entries, and scrolls with them. */
  children?: ReactNode;
};

/**
 * A list of folders and dashboards. There may be thousands, so only those near the visible part exist in the
 * page.
 */
export function EntryList(props: Props) {
  const {
    entries: given,
    look,
    empty,
    scrollTop = 0,
    selectedPath,
    chosen,
    onScroll,
    onOpen,
    onHold,
    itemId,
    label,
    takesFocus,
    children,
  } = props;
  const entries = useMemo(() => addFolderNotes(given), [given]);
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLUListElement>(null);
  const room = useRoom(list);
  useStaleTapGuard(scroller, entries);
  useLayoutEffect(() => {
    // The page that contains the list may have taken the lost focus first.
    const isAround = document.activeElement?.contains(scroller.current);
    const isFree = isFocusLost() || (isAround && document.activeElement !== scroller.current);
    if (takesFocus && isFree) scroller.current?.focus({ preventScroll: true });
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
      <ul ref={list} className={`entries entries-${look}`} data-item-id={itemId}>
        {room && entries.length > 0 && (
          <Entries
            entries={entries}
            look={look}
            scroller={scroller}
            room={room}
            scrollTop={scrollTop}
            selectedPath={selectedPath}
            chosen={chosen}
            onHold={onHold}
            onOpen={onOpen}
          />
        )}
      </ul>
      {entries.length === 0 && empty}
    </section>
  );
}

type MeasuredRoom = Room & {
  /** The height of `children`, which are above the list. */ topPx: number;
};

/** Measures the list and the user's text size, and does so again when the list is resized. */
function useRoom(list: RefObject<HTMLElement | null>): MeasuredRoom | undefined {
  const [room, setRoom] = useState<MeasuredRoom>();
  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const measure = () => {
      const widthPx = element.clientWidth;
      const remPx = readRemPx();
      if (widthPx > 0) setRoom({ widthPx, remPx, topPx: element.offsetTop });
    };
    measure();
    const observer = new ResizeObserver(measure);
    for (const each of [element, element.previousElementSibling]) if (each) observer.observe(each);
    return () => observer.disconnect();
  }, [list]);
  return room;
}

/** The path alone isn't unique: a published and an unpublished dashboard can have the same one. */
const keyOf = ({ id, path }: Entry) => `${id} ${path}`;

type EntriesProps = {
  entries: readonly Entry[];
  look: Look;
  scroller: RefObject<HTMLElement | null>;
  room: MeasuredRoom;
  scrollTop: number;
  selectedPath: string | undefined;
  chosen: ReadonlySet<string> | undefined;
  onOpen: (entry: Entry) => void;
  onHold: (entry: Entry, element: Element) => boolean;
};

function Entries(props: EntriesProps) {
  const { entries, look, scroller, room, scrollTop, selectedPath, chosen, onOpen, onHold } = props;
  const { widthPx, remPx, topPx } = room;
  const { rows, gapPx } = useMemo(
    () => arrange(entries, look, { widthPx, remPx }),
    [entries, look, widthPx, remPx],
  );
  // Memoised, because for a new function, the virtualizer would calculate all rows again.
  const getItemKey = useCallback(
    (index: number) => {
      const [first] = rows[index]?.entries ?? [];
      return first ? keyOf(first) : index;
    },
    [rows],
  );
  const { isFlying, watch } = useFastScroll();
  const hold = useScrollAnchor(rows);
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
      watch(list);
      hold(list);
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
            look={look}
            isSelected={entry.path === selectedPath}
            isChosen={chosen?.has(entry.path)}
            topPx={start - topPx}
            leftPx={column * (row.tileWidthPx + gapPx)}
            widthPx={row.tileWidthPx}
            heightPx={row.heightPx}
            isFlying={isFlying}
            turn={(index + column) % TURNS}
            onOpen={onOpen}
            onHold={onHold}
          />
        ));
      })}
    </>
  );
}

/**
 * Detects whether the list scrolls too fast to show images. Call `measureSpeed` after each step of scrolling.
 */
function useFastScroll() {
  const [isFlying, setFlying] = useState(false);
  const last = useRef({ offset: 0, time: 0 });
  const watch = ({ isScrolling, scrollOffset }: Virtualizer<HTMLElement, Element>) => {
    const [offset, time] = [scrollOffset ?? 0, performance.now()];
    const way = Math.abs(offset - last.current.offset);
    const isFast = way > FAST_SCROLL_PX_PER_MS * (time - last.current.time);
    last.current = { offset, time };
    setFlying(isScrolling && isFast);
  };
  return { isFlying, watch };
}
