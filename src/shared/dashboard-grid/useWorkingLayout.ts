import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { isSameList } from "../core/isSameList.ts";
import { checkLayoutItems } from "./layout/checkLayoutItems.ts";
import type { GridItems, GridRules } from "./layout/layoutItems.ts";
import { syncLayoutWithCells } from "./layout/syncLayoutWithCells.ts";

/**
 * The layout as given, until a gesture changes it. New cells find their place in it. While a cell is
 * held, nothing moves under the hand that holds it.
 */
export function useWorkingLayout(
  layout: GridItems,
  /** For cells that the layout doesn't know. */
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
    // A cell that comes back has its place in what was given alone.
    setWorking(arrange(working.source === source ? [...layout, ...working.layout] : layout));
  }
  return [working.layout, keep];
}

/** Tells of each layout that is another than the last one, which at first is the one given. */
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
