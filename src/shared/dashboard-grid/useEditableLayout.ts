import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";
import { dragWithPointer } from "../ui/input/dragWithPointer.ts";
import { ExternalDrop } from "./ExternalDrop.ts";
import { HeldCell, type LiveGrid, type StartHolding } from "./HeldCell.ts";
import type { Gesture } from "./layout/gestures.ts";
import type { Direction, GridItems } from "./layout/layoutItems.ts";
import { moveCellByKey } from "./moveCellByKey.ts";
import {
  type CellElement,
  type GridSettings,
  getGridRules,
  isDraggable,
  isResizable,
} from "./settings.ts";
import { usePreventTouchScroll } from "./usePreventTouchScroll.ts";
import { useLayoutChangeReport, useWorkingLayout } from "./useWorkingLayout.ts";

/** Called when the user presses a cell or, with a direction, one of its resize handles. */
export type HandleCellPress = (
  event: PointerEvent,
  node: HTMLElement,
  key: string,
  direction?: Direction,
) => void;

/**
 * Called when a key is pressed on the part by which a cell can be dragged. Returns true for arrow
 * keys that move or resize the cell.
 */
export type HandleCellKey = (event: KeyboardEvent, node: HTMLElement, key: string) => boolean;

interface EditableLayout {
  readonly layout: GridItems;
  readonly gesture: Gesture | undefined;
  /**
   * This function and the next one are always the same objects. Otherwise, all cells would be rendered again.
   */
  readonly handleCellPress: HandleCellPress;
  readonly handleCellKey: HandleCellKey;
  /**
   * The new position and size of a cell that the user has moved with keys, for screen readers: "1, 3; 2 × 2".
   */
  readonly announcement: string;
  readonly externalDrop: ExternalDrop;
}

const EMPTY_LAYOUT: GridItems = [];

/** Returns the layout with the changes of the user, and the functions that handle the user's gestures. */
export function useEditableLayout(
  grid: RefObject<HTMLElement | null>,
  settings: GridSettings,
  cells: readonly CellElement[],
): EditableLayout {
  const { layout: propLayout = EMPTY_LAYOUT, breakpoint } = settings;
  const keys = cells.filter(({ props }) => !props.hidden).map(({ key }) => String(key));
  const ownPositions = cells.flatMap(({ key, props }) =>
    props["data-grid"] ? { ...props["data-grid"], i: String(key) } : [],
  );
  const [gesture, setGesture] = useState<Gesture>();
  const isHeld = gesture !== undefined;
  const [layout, setLayout] = useWorkingLayout(
    propLayout,
    ownPositions,
    getGridRules(settings),
    keys,
    isHeld,
  );
  useLayoutChangeReport(propLayout, layout, isHeld, settings.onLayoutChange);

  const latest = useRef({ settings, layout });
  const held = useRef<HeldCell>(undefined);
  useLayoutEffect(() => {
    latest.current = { settings, layout };
    if (held.current?.isRemoved) held.current.putBack();
  });
  const getGrid = useCallback(
    (): LiveGrid => ({
      element: grid.current as HTMLElement,
      ...latest.current,
      setGesture,
      setLayout,
    }),
    [grid, setLayout],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new breakpoint ends the gesture.
  useLayoutEffect(() => () => held.current?.putBack(), [breakpoint]);
  const startHolding = useCallback<StartHolding>((createCell) => {
    if (held.current && !held.current.hasEnded) return undefined;
    held.current = createCell();
    return held.current;
  }, []);

  const handleCellPress = useCallback<HandleCellPress>(
    (event, node, key, direction) => {
      const item = getGrid().layout.find(({ i }) => i === key);
      const cell = startHolding(
        () => item && new HeldCell(getGrid, item, node, event, { direction }),
      );
      if (cell) dragWithPointer(event, node, cell);
    },
    [startHolding, getGrid],
  );
  const [lastMovedKey, setLastMovedKey] = useState<string>();
  const handleCellKey = useCallback<HandleCellKey>(
    (event, node, key) => {
      const item = getGrid().layout.find(({ i }) => i === key);
      const isHandled =
        item !== undefined && moveCellByKey(getGrid, startHolding, item, node, event);
      if (isHandled) setLastMovedKey(key);
      return isHandled;
    },
    [startHolding, getGrid],
  );
  const lastMovedItem = layout.find(({ i }) => i === lastMovedKey);
  usePreventTouchScroll(
    grid,
    held,
    !layout.some((item) => isDraggable(item, settings) || isResizable(item, settings)),
  );
  const [externalDrop] = useState(() => new ExternalDrop(getGrid, startHolding));
  return {
    layout: gesture?.layout ?? layout,
    gesture,
    handleCellPress,
    handleCellKey,
    announcement: lastMovedItem
      ? `${lastMovedItem.x + 1}, ${lastMovedItem.y + 1}; ${lastMovedItem.w} × ${lastMovedItem.h}`
      : "",
    externalDrop,
  };
}
