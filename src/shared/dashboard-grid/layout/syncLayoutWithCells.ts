import { compactLayout } from "./compactLayout.ts";
import {
  copyLayout,
  countLayoutRows,
  type GridItems,
  type GridRules,
  layoutItemsCollide,
  type MutableLayoutItem,
} from "./layoutItems.ts";

/** Moves cells that extend beyond the last column to the left. If necessary, they become narrower. */
export function fitLayoutToColumns(layout: GridItems, rules: GridRules): GridItems {
  const items = copyLayout(layout);
  const placedItems = items.filter((item) => item.static);
  for (const item of items) {
    if (item.x + item.w > rules.cols) item.x = rules.cols - item.w;
    if (item.x < 0) {
      item.x = 0;
      item.w = rules.cols;
    }
    if (!item.static) placedItems.push(item);
    else if (!rules.overlappingWidgets) {
      while (placedItems.some((each) => layoutItemsCollide(each, item))) item.y += 1;
    }
  }
  return items;
}

/**
 * Returns a layout with one item for each cell, and closes its gaps. A new cell is placed below the previous
 * ones. If the layout has several items for a cell, the last one counts.
 */
export function syncLayoutWithCells(
  layout: GridItems,
  keys: readonly string[],
  rules: GridRules,
): GridItems {
  const itemsByKey = new Map(layout.map((item) => [item.i, item]));
  const items: MutableLayoutItem[] = [];
  for (const i of keys) {
    items.push({ ...(itemsByKey.get(i) ?? { i, x: 0, y: countLayoutRows(items), w: 1, h: 1 }) });
  }
  return compactLayout(fitLayoutToColumns(items, rules), rules);
}
