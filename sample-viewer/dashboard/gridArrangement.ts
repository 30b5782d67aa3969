import { compactLayout } from "../../src/shared/dashboard-grid/layout/compactLayout.ts";
import {
  countLayoutRows,
  type GridItems,
  type LayoutItem,
} from "../../src/shared/dashboard-grid/layout/layoutItems.ts";
import { moveLayoutItem } from "../../src/shared/dashboard-grid/layout/moveLayoutItem.ts";

/*
 * On the grid of the embedded views, widgets can overlap. On this page, they make room for each other
 * instead, and leave no gaps.
 */

const RULES = {
  overlappingWidgets: false,
  preventCollision: false,
  compactType: "vertical",
} as const;

export function removeOverlapsAndGaps(items: GridItems, cols: number): GridItems {
  return compactLayout(items, { ...RULES, cols });
}

/** Returns the layout after a widget was moved or resized. The third parameter is its previous position. */
export function makeRoom(
  layout: GridItems,
  item: LayoutItem,
  { x, y }: Pick<LayoutItem, "x" | "y">,
  cols: number,
): GridItems {
  const before = layout.map((each) => (each.i === item.i ? { ...item, x, y } : each));
  return removeOverlapsAndGaps(moveLayoutItem(before, item.i, item, { ...RULES, cols }), cols);
}

/**
 * Returns the layout after the user has moved a widget by one row with a key. If other widgets would push it
 * back, it moves further, past the next widget.
 */
export function movePastNextWidget(
  layout: GridItems,
  item: LayoutItem,
  from: LayoutItem,
  cols: number,
): GridItems {
  const step = Math.sign(item.y - from.y);
  for (let { y } = item; step !== 0 && y >= 0 && y < countLayoutRows(layout); y += step) {
    const newLayout = makeRoom(layout, { ...item, y }, from, cols);
    if (newLayout.find(({ i }) => i === item.i)?.y !== from.y) return newLayout;
  }
  return makeRoom(layout, item, from, cols);
}

/** Adds a widget that was on another grid. */
export function addItem(others: GridItems, item: LayoutItem, cols: number): GridItems {
  const from = { x: item.x, y: countLayoutRows(others) + item.y + 1 };
  return makeRoom([...others, item], item, from, cols);
}
