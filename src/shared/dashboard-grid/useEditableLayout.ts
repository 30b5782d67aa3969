import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";
import { trackPointer } from "../ui/input/trackPointer.ts";
import { ExternalDrop } from "./ExternalDrop.ts";
import { HeldCell, type HoldCell, type LiveGrid } from "./HeldCell.ts";
import type { Gesture } from "./layout/gestures.ts";
import type { Direction, GridItems } from "./layout/layoutItems.ts";
import { moveCellByKey } from "./moveCellByKey.ts";
import {
  type CellElement,
  type GridSettings,
  isDraggable,
  isResizable,
  rulesOf,
} from "./settings.ts";
import { usePreventTouchScroll } from "./usePreventTouchScroll.ts";
import { useLayoutReport, useWorkingLayout } from "./useWorkingLayout.ts";

/** Called when the user presses a cell or, with a direction, one of its resize handles. */
export type PressCell = (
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
  /** This function and the next one never change, so that cells are not rendered again. */
  readonly press: PressCell;
  readonly push: HandleCellKey;
  /**
   * The new position and size of a cell that the user has moved with keys, for screen readers: "1, 3; 2 × 2".
   */
  readonly told: string;
  readonly dropping: ExternalDrop;
}

const EMPTY_LAYOUT: GridItems = [];

/** Returns the layout with the changes of the user, and the functions that handle the user's gestures. */
export function useEditableLayout(
  grid: RefObject<HTMLElement | null>,
  settings: GridSettings,
  cells: readonly CellElement[],
): EditableLayout {
  const { layout: given = EMPTY_LAYOUT, breakpoint } = settings;
  const keys = cells.filter(({ props }) => !props.hidden).map(({ key }) => String(key));
  const ownPlaces = cells.flatMap(({ key, props }) =>
    props["data-grid"] ? { ...props["data-grid"], i: String(key) } : [],
  );
  const [gesture, setGesture] = useState<Gesture>();
  const isHeld = gesture !== undefined;
  const [layout, setLayout] = useWorkingLayout(given, ownPlaces, rulesOf(settings), keys, isHeld);
  useLayoutReport(given, layout, isHeld, settings.onLayoutChange);

  const latest = useRef({ settings, layout });
  const held = useRef<HeldCell>(undefined);
  useLayoutEffect(() => {
    latest.current = { settings, layout };
    if (held.current?.isRemoved) held.current.putBack();
  });
  const look = useCallback(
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
  const hold = useCallback<HoldCell>((begin) => {
    if (held.current && !held.current.hasEnded) return undefined;
    held.current = begin();
    return held.current;
  }, []);

  const press = useCallback<PressCell>(
    (event, node, key, direction) => {
      const item = look().layout.find(({ i }) => i === key);
      const cell = hold(() => item && new HeldCell(look, item, node, event, { direction }));
      if (cell) trackPointer(event, node, cell);
    },
    [hold, look],
  );
  const [pushed, setPushed] = useState<string>();
  const push = useCallback<HandleCellKey>(
    (event, node, key) => {
      const item = look().layout.find(({ i }) => i === key);
      const isMeant = item !== undefined && moveCellByKey(look, hold, item, node, event);
      if (isMeant) setPushed(key);
      return isMeant;
    },
    [hold, look],
  );
  const told = layout.find(({ i }) => i === pushed);
  usePreventTouchScroll(
    grid,
    held,
    !layout.some((item) => isDraggable(item, settings) || isResizable(item, settings)),
  );
  const [dropping] = useState(() => new ExternalDrop(look, hold));
  return {
    layout: gesture?.layout ?? layout,
    gesture,
    press,
    push,
    told: told ? `${told.x + 1}, ${told.y + 1}; ${told.w} × ${told.h}` : "",
    dropping,
  };
}
