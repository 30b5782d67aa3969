import { findCollisions, type GridItems, type GridRules, type LayoutItem } from "./layoutItems.ts";

type Size = Pick<LayoutItem, "w" | "h">;

/** Resizes a cell. If collisions are forbidden, it only grows until it touches another cell. */
export function resizeLayoutItem(
  layout: GridItems,
  key: string,
  size: Size,
  rules: GridRules,
): GridItems {
  return layout.map((item) =>
    item.i === key ? { ...item, ...limitToFreeSpace(layout, item, size, rules) } : item,
  );
}

function limitToFreeSpace(layout: GridItems, item: LayoutItem, size: Size, rules: GridRules): Size {
  if (rules.overlappingWidgets || !rules.preventCollision) return size;
  const collisions = findCollisions(layout, { ...item, ...size });
  if (collisions.length === 0) return size;
  const left = Math.min(...collisions.map(({ x }) => x).filter((x) => x > item.x));
  const top = Math.min(...collisions.map(({ y }) => y).filter((y) => y > item.y));
  return {
    w: Number.isFinite(left) ? left - item.x : item.w,
    h: Number.isFinite(top) ? top - item.y : item.h,
  };
}
