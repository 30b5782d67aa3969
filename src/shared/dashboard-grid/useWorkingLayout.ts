import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import { areShallowEqual } from "../core/areShallowEqual.ts";
import { assertValidLayout } from "./layout/assertValidLayout.ts";
import type { GridItems, GridRules } from "./layout/layoutItems.ts";
import { syncLayoutWithCells } from "./layout/syncLayoutWithCells.ts";

/**
 * Returns the layout that the page has passed, with new cells and the changes of the user. While the user
 * holds a cell, this layout stays the same.
 */
export function useWorkingLayout(
  layout: GridItems,
  /** The positions of cells that the layout doesn't contain. */
  ownPositions: GridItems,
  rules: GridRules,
  keys: readonly string[],
  isHeld: boolean,
): readonly [GridItems, (layout: GridItems) => void] {
  const layoutText = useMemo(() => JSON.stringify(layout), [layout]);
  const source = layoutText + JSON.stringify(rules);
  const arrange = (items: GridItems) => {
    assertValidLayout(layout);
    return {
      source,
      keys,
      rules,
      layout: syncLayoutWithCells([...ownPositions, ...items], keys, rules),
    };
  };
  const [working, setWorking] = useState(() => arrange(layout));
  const setLayout = useCallback((next: GridItems) => {
    setWorking((last) => ({ ...last, layout: syncLayoutWithCells(next, last.keys, last.rules) }));
  }, []);
  if (!isHeld && (working.source !== source || !areShallowEqual(working.keys, keys))) {
    // Include the page's layout, because only that still contains the position of a cell that was removed and
    // is now added again.
    setWorking(arrange(working.source === source ? [...layout, ...working.layout] : layout));
  }
  return [working.layout, setLayout];
}

/**
 * Calls `onLayoutChange` after each change of the layout. Also calls it if the grid has corrected the first
 * layout of the page.
 */
export function useLayoutChangeReport(
  propLayout: GridItems,
  working: GridItems,
  isHeld: boolean,
  onLayoutChange: ((layout: GridItems) => void) | undefined,
): void {
  const lastReported = useRef<string>(undefined);
  useEffect(() => {
    if (isHeld) return;
    const text = serializeLayout(working);
    lastReported.current ??= serializeLayout(propLayout);
    if (lastReported.current === text) return;
    lastReported.current = text;
    onLayoutChange?.(working);
  }, [propLayout, working, isHeld, onLayoutChange]);
}

function serializeLayout(layout: GridItems): string {
  return JSON.stringify(layout.map(({ moved, ...item }) => item));
}
