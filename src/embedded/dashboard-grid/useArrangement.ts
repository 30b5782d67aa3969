import {
  type RefCallback,
  type RefObject,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { type GridShape, pixelRectOf } from "./layout/geometry.ts";
import { followPointer, type Gesture } from "./layout/gestures.ts";
import type { Direction, GridItems, GridRules, LayoutItem } from "./layout/layoutItems.ts";
import { syncLayoutWithCells } from "./layout/syncLayoutWithCells.ts";
import { trackPointer } from "./trackPointer.ts";

/** What a gesture has done to a cell. */
export interface LayoutChange {
  readonly layout: GridItems;
  readonly oldItem: LayoutItem;
  readonly layoutItem: LayoutItem;
  /** What ended the gesture. */
  readonly event: PointerEvent;
  readonly node: HTMLElement;
}

export interface Arrangeable {
  /** The places of the cells. What a gesture makes of them stays until other places are given. */
  layout: GridItems;
  shape: GridShape;
  rules: GridRules;
  /** A cell begins to be dragged or resized. */
  onGestureStart?: () => void;
  onGestureStop?: (change: LayoutChange) => void;
}

/** A pointer was pressed on a cell or, with a direction, on one of its handles. */
export type PressCell = (
  event: PointerEvent,
  node: HTMLElement,
  key: string,
  direction?: Direction,
) => void;

interface Arrangement {
  readonly layout: GridItems;
  /** The one under way. */
  readonly gesture: Gesture | undefined;
  /** Always the same function. */
  readonly press: PressCell;
  /** For the element around the cells. */
  readonly gridRef: RefCallback<HTMLElement>;
}

/** Where the cells with these keys stand, and how pointers change that. */
export function useArrangement(given: Arrangeable, keys: readonly string[]): Arrangement {
  const [gesture, setGesture] = useState<Gesture>();
  const [layout, keep] = useWorkingLayout(given, keys, gesture !== undefined);
  const latest = useRef({ ...given, layout });
  useLayoutEffect(() => {
    latest.current = { ...given, layout };
  });
  const lifetime = useLifetime();
  const isHeld = useRef(false);

  const press = useCallback<PressCell>(
    (event, node, key, direction) => {
      const { layout, shape, rules } = latest.current;
      const oldItem = layout.find(({ i }) => i === key);
      if (!oldItem || !lifetime.current) return;
      let current: Gesture = { oldItem, direction, layout, rect: pixelRectOf(oldItem, shape) };
      trackPointer(event, node, lifetime.current, {
        onStart: () => {
          isHeld.current = true;
          latest.current.onGestureStart?.();
        },
        onMove: (distance) => {
          current = followPointer(current, distance, shape, rules);
          setGesture(current);
        },
        onEnd: (event) => {
          const { layout } = current;
          isHeld.current = false;
          keep(layout);
          setGesture(undefined);
          const layoutItem = layout.find(({ i }) => i === key) ?? oldItem;
          latest.current.onGestureStop?.({ layout, oldItem, layoutItem, event, node });
        },
      });
    },
    [keep, lifetime],
  );
  const isFixed = layout.every(
    ({ isDraggable, isResizable }) => isDraggable === false && isResizable === false,
  );
  const gridRef = useTouchGuard(isHeld, isFixed);
  return { layout: gesture?.layout ?? layout, gesture, press, gridRef };
}

/** The layout as given, until a gesture changes it. New cells find their place in it. */
function useWorkingLayout(
  { layout, rules }: Arrangeable,
  keys: readonly string[],
  isHeld: boolean,
): readonly [GridItems, (layout: GridItems) => void] {
  const source = useMemo(() => JSON.stringify([layout, rules]), [layout, rules]);
  const cells = JSON.stringify(keys);
  const arrange = (items: GridItems) => ({
    source,
    cells,
    layout: syncLayoutWithCells(items, keys, rules),
  });
  const [working, setWorking] = useState(() => arrange(layout));
  const keep = useCallback((next: GridItems) => {
    setWorking((last) => ({ ...last, layout: next }));
  }, []);
  if (!isHeld && (working.source !== source || working.cells !== cells)) {
    // A cell that comes back has its place in what was given alone.
    setWorking(arrange(working.source === source ? [...layout, ...working.layout] : layout));
  }
  return [working.layout, keep];
}

/** Ends when the view goes, in the middle of a gesture too. */
function useLifetime(): RefObject<AbortSignal | undefined> {
  const signal = useRef<AbortSignal>(undefined);
  useEffect(() => {
    const lifetime = new AbortController();
    signal.current = lifetime.signal;
    return () => lifetime.abort();
  }, []);
  return signal;
}

/**
 * Keeps the page from scrolling along with a finger that drags. The browser asks only those who
 * listened before the finger came, and scrolls less smoothly for them: a fixed grid does not listen.
 */
function useTouchGuard(isHeld: RefObject<boolean>, isFixed: boolean): RefCallback<HTMLElement> {
  return useCallback(
    (element) => {
      if (!element || isFixed) return;
      const guard = (event: TouchEvent) => {
        if (isHeld.current) event.preventDefault();
      };
      element.addEventListener("touchmove", guard, { passive: false });
      return () => element.removeEventListener("touchmove", guard);
    },
    [isHeld, isFixed],
  );
}
