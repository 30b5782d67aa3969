import {
  copyLayout,
  findCollisions,
  type GridItems,
  type GridRules,
  type LayoutItem,
  type MutableLayoutItem,
  orderLayoutItems,
} from "./layoutItems.ts";

/** If `x` or `y` is missing, the cell keeps its column or row. */
interface Target {
  readonly x?: number;
  readonly y?: number;
}

/**
 * Moves a cell that the user drags, and pushes others aside. If the rules forbid that, the cell doesn't move.
 */
export function moveLayoutItem(
  layout: GridItems,
  key: string,
  target: Target,
  rules: GridRules,
): GridItems {
  const index = layout.findIndex(({ i }) => i === key);
  const moved = layout[index];
  if (!moved || !canMove(moved, target)) return layout;
  if (rules.overlappingWidgets) return layout.with(index, { ...moved, ...target, moved: true });
  const items = copyLayout(layout);
  const item = items[index];
  if (item) move(items, item, target, rules, true);
  return items;
}

function canMove(item: LayoutItem, { x = item.x, y = item.y }: Target): boolean {
  if (item.static && item.isDraggable !== true) return false;
  return x !== item.x || y !== item.y;
}

function move(
  items: MutableLayoutItem[],
  item: MutableLayoutItem,
  target: Target,
  rules: GridRules,
  isUserAction: boolean,
): void {
  if (!canMove(item, target)) return;
  const old = { x: item.x, y: item.y };
  Object.assign(item, target, { moved: true });
  const ordered = orderLayoutItems(items, rules.compactType);
  // Push the cells aside in the order in which the moved cell reaches them.
  if (isMovingBack(old, target, rules)) ordered.reverse();
  const collisions = findCollisions(ordered, item);
  if (rules.preventCollision && collisions.length > 0) {
    Object.assign(item, old, { moved: false });
    return;
  }
  for (const other of collisions) {
    if (other.moved) continue;
    if (other.static) moveItemAwayFromCollision(items, other, item, rules, isUserAction);
    else moveItemAwayFromCollision(items, item, other, rules, isUserAction);
  }
}

function isMovingBack(old: Required<Target>, { x, y }: Target, { compactType }: GridRules) {
  if (compactType === "vertical") return y !== undefined && old.y >= y;
  return compactType === "horizontal" && x !== undefined && old.x >= x;
}

/**
 * Moves `item` away from another cell: directly in front of it if there is room, and otherwise one step
 * further.
 */
function moveItemAwayFromCollision(
  items: MutableLayoutItem[],
  collider: LayoutItem,
  item: MutableLayoutItem,
  rules: GridRules,
  isUserAction: boolean,
): void {
  const [axis, size] =
    rules.compactType === "horizontal" ? (["x", "w"] as const) : (["y", "h"] as const);
  const nested = { ...rules, preventCollision: collider.static === true };
  const before = Math.max(collider[axis] - item[size], 0);
  const isFree = findCollisions(items, { ...item, [axis]: before, i: "" }).length === 0;
  const canSwap = isUserAction && isFree;
  move(items, item, { [axis]: canSwap ? before : item[axis] + 1 }, nested, false);
}
