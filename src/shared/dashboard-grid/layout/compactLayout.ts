import {
  copyLayout,
  type GridItems,
  type GridRules,
  layoutBottom,
  layoutItemsCollide,
  type MutableLayoutItem,
  orderLayoutItems,
} from "./layoutItems.ts";

/** Closes the gaps between cells, and separates cells that overlap. */
export function compactLayout(layout: GridItems, rules: GridRules): GridItems {
  if (rules.overlappingWidgets) return layout;
  const items = copyLayout(layout);
  const ordered = orderLayoutItems(items, rules.compactType);
  const settled = items.filter((item) => item.static);
  for (const item of ordered) {
    if (!item.static) {
      compactItem(item, settled, ordered, rules);
      settled.push(item);
    }
    item.moved = false;
  }
  return items;
}

function compactItem(
  item: MutableLayoutItem,
  settled: readonly MutableLayoutItem[],
  ordered: readonly MutableLayoutItem[],
  { cols, compactType }: GridRules,
): void {
  const findCollider = () => settled.find((each) => layoutItemsCollide(each, item));
  if (compactType) {
    item.y = Math.min(item.y, layoutBottom(settled));
    const axis = compactType === "vertical" ? "y" : "x";
    while (item[axis] > 0 && !findCollider()) item[axis] -= 1;
  }
  for (let collider = findCollider(); collider; collider = findCollider()) {
    if (compactType !== "horizontal") {
      push(item, "y", collider.y + collider.h, ordered);
      continue;
    }
    push(item, "x", collider.x + collider.w, ordered);
    if (item.x + item.w > cols) {
      item.x = cols - item.w;
      item.y += 1;
    }
  }
}

/** Moves a cell to this column or row, after it has moved later cells out of the way. */
function push(
  item: MutableLayoutItem,
  axis: "x" | "y",
  target: number,
  ordered: readonly MutableLayoutItem[],
): void {
  const size = axis === "x" ? item.w : item.h;
  item[axis] += 1;
  for (const other of ordered.slice(ordered.indexOf(item) + 1)) {
    if (other.static) continue;
    if (other.y > item.y + item.h) break;
    if (layoutItemsCollide(item, other)) push(other, axis, target + size, ordered);
  }
  item[axis] = target;
}
