import {
  copyLayout,
  countLayoutRows,
  type GridItems,
  type GridRules,
  layoutItemsCollide,
  type MutableLayoutItem,
  sortLayoutItems,
} from "./layoutItems.ts";

/** Closes the gaps between cells, and separates cells that overlap. */
export function compactLayout(layout: GridItems, rules: GridRules): GridItems {
  if (rules.overlappingWidgets) return layout;
  const items = copyLayout(layout);
  const sortedItems = sortLayoutItems(items, rules.compactType);
  const placedItems = items.filter((item) => item.static);
  for (const item of sortedItems) {
    if (!item.static) {
      compactItem(item, placedItems, sortedItems, rules);
      placedItems.push(item);
    }
    item.moved = false;
  }
  return items;
}

function compactItem(
  item: MutableLayoutItem,
  placedItems: readonly MutableLayoutItem[],
  sortedItems: readonly MutableLayoutItem[],
  { cols, compactType }: GridRules,
): void {
  const findCollider = () => placedItems.find((each) => layoutItemsCollide(each, item));
  if (compactType) {
    item.y = Math.min(item.y, countLayoutRows(placedItems));
    const axis = compactType === "vertical" ? "y" : "x";
    while (item[axis] > 0 && !findCollider()) item[axis] -= 1;
  }
  for (let collider = findCollider(); collider; collider = findCollider()) {
    if (compactType !== "horizontal") {
      moveItemTo(item, "y", collider.y + collider.h, sortedItems);
      continue;
    }
    moveItemTo(item, "x", collider.x + collider.w, sortedItems);
    if (item.x + item.w > cols) {
      item.x = cols - item.w;
      item.y += 1;
    }
  }
}

/**
 * Moves a cell down or to the right, to the row or column `target`. First moves the cells that are in the
 * way.
 */
function moveItemTo(
  item: MutableLayoutItem,
  axis: "x" | "y",
  target: number,
  sortedItems: readonly MutableLayoutItem[],
): void {
  const size = axis === "x" ? item.w : item.h;
  item[axis] += 1;
  for (const other of sortedItems.slice(sortedItems.indexOf(item) + 1)) {
    if (other.static) continue;
    if (other.y > item.y + item.h) break;
    if (layoutItemsCollide(item, other)) moveItemTo(other, axis, target + size, sortedItems);
  }
  item[axis] = target;
}
