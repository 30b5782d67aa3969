import { type RefObject, useCallback, useLayoutEffect, useRef, useState } from "react";
import { trackPointer } from "../ui/trackPointer.ts";
import { Dropping } from "./Dropping.ts";
import { HeldCell, type HoldCell, type LiveGrid } from "./HeldCell.ts";
import type { Gesture } from "./layout/gestures.ts";
import type { Direction, GridItems } from "./layout/layoutItems.ts";
import {
  type CellElement,
  type GridSettings,
  isDraggable,
  isResizable,
  rulesOf,
} from "./settings.ts";
import { useTouchGuard } from "./useTouchGuard.ts";
import { useLayoutReport, useWorkingLayout } from "./useWorkingLayout.ts";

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
  readonly dropping: Dropping;
}

const NOTHING: GridItems = [];

/** Where the cells stand, and how pointers change that. */
export function useArrangement(
  grid: RefObject<HTMLElement | null>,
  settings: GridSettings,
  cells: readonly CellElement[],
): Arrangement {
  const { layout: given = NOTHING, breakpoint } = settings;
  const keys = cells.filter(({ props }) => !props.hidden).map(({ key }) => String(key));
  const ownPlaces = cells.flatMap(({ key, props }) =>
    props["data-grid"] ? { ...props["data-grid"], i: String(key) } : [],
  );
  const [gesture, show] = useState<Gesture>();
  const isHeld = gesture !== undefined;
  const [layout, keep] = useWorkingLayout(given, ownPlaces, rulesOf(settings), keys, isHeld);
  useLayoutReport(given, layout, isHeld, settings.onLayoutChange);

  const latest = useRef({ settings, layout });
  const held = useRef<HeldCell>(undefined);
  useLayoutEffect(() => {
    latest.current = { settings, layout };
    if (held.current?.isGone) held.current.putBack();
  });
  const look = useCallback(
    (): LiveGrid => ({ element: grid.current as HTMLElement, ...latest.current, show, keep }),
    [grid, keep],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is held has its place at one breakpoint.
  useLayoutEffect(() => () => held.current?.putBack(), [breakpoint]);
  const hold = useCallback<HoldCell>((begin) => {
    if (held.current && !held.current.isOver) return undefined;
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
  useTouchGuard(
    grid,
    held,
    !layout.some((item) => isDraggable(item, settings) || isResizable(item, settings)),
  );
  const [dropping] = useState(() => new Dropping(look, hold));
  return { layout: gesture?.layout ?? layout, gesture, press, dropping };
}
