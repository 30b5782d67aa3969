import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { isSameList } from "../core/isSameList.ts";
import { checkLayoutItems } from "./layout/checkLayoutItems.ts";
import type { GridItems, GridRules } from "./layout/layoutItems.ts";
import { syncLayoutWithCells } from "./layout/syncLayoutWithCells.ts";

/**
 * Returns the given layout with the changes of the user. New cells are added to it. While the user holds a
 * cell, the layout doesn't change.
 */
export function useWorkingLayout(
  layout: GridItems,
  /** For cells that the layout doesn't contain. */
  ownPlaces: GridItems,
  rules: GridRules,
  keys: readonly string[],
  isHeld: boolean,
): readonly [GridItems, (layout: GridItems) => void] {
  const layoutText = useMemo(() => JSON.stringify(layout), [layout]);
  const source = layoutText + JSON.stringify(rules);
  const arrange = (items: GridItems) => {
    checkLayoutItems(layout);
    return {
      source,
      keys,
      rules,
      layout: syncLayoutWithCells([...ownPlaces, ...items], keys, rules),
    };
  };
  const [working, setWorking] = useState(() => arrange(layout));
  const keep = useCallback((next: GridItems) => {
    setWorking((last) => ({ ...last, layout: syncLayoutWithCells(next, last.keys, last.rules) }));
  }, []);
  if (!isHeld && (working.source !== source || !isSameList(working.keys, keys))) {
    // If a cell has returned, its position is only in the given layout.
    setWorking(arrange(working.source === source ? [...layout, ...working.layout] : layout));
  }
  return [working.layout, keep];
}

/**
 * Calls `onLayoutChange` when the layout differs from the last reported one, or at first from the given one.
 */
export function useLayoutReport(
  given: GridItems,
  working: GridItems,
  isHeld: boolean,
  onLayoutChange: ((layout: GridItems) => void) | undefined,
): void {
  const last = useRef<string>(undefined);
  useEffect(() => {
    if (isHeld) return;
    const text = textOf(working);
    last.current ??= textOf(given);
    if (last.current === text) return;
    last.current = text;
    onLayoutChange?.(working);
  }, [given, working, isHeld, onLayoutChange]);
}

function textOf(layout: GridItems): string {
  return JSON.stringify(layout.map(({ moved, ...item }) => item));
}
