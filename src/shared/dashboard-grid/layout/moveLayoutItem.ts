import {
  copyLayout,
  findCollisions,
  type GridItems,
  type GridRules,
  type LayoutItem,
  type MutableLayoutItem,
  sortLayoutItems,
} from "./layoutItems.ts";

/** If `x` or `y` is missing, the cell keeps its column or row. */
interface TargetPosition {
  readonly x?: number;
  readonly y?: number;
}

/**
 * Moves a cell that the user drags, and pushes others aside. If the rules forbid that, the cell doesn't move.
 */
export function moveLayoutItem(
  layout: GridItems,
  key: string,
  target: TargetPosition,
  rules: GridRules,
): GridItems {
  const index = layout.findIndex(({ i }) => i === key);
  const moved = layout[index];
  if (!moved || !canMove(moved, target)) return layout;
  if (rules.overlappingWidgets) return layout.with(index, { ...moved, ...target, moved: true });
  const items = copyLayout(layout);
  const item = items[index];
  if (item) moveItem(items, item, target, rules, true);
  return items;
}

function canMove(item: LayoutItem, { x = item.x, y = item.y }: TargetPosition): boolean {
  if (item.static && item.isDraggable !== true) return false;
  return x !== item.x || y !== item.y;
}

function moveItem(
  items: MutableLayoutItem[],
  item: MutableLayoutItem,
  target: TargetPosition,
  rules: GridRules,
  isUserAction: boolean,
): void {
  if (!canMove(item, target)) return;
  const oldPosition = { x: item.x, y: item.y };
  Object.assign(item, target, { moved: true });
  const sortedItems = sortLayoutItems(items, rules.compactType);
  // Push the cells aside in the order in which the moved cell reaches them.
  if (isMovingTowardsStart(oldPosition, target, rules)) sortedItems.reverse();
  const collisions = findCollisions(sortedItems, item);
  if (rules.preventCollision && collisions.length > 0) {
    Object.assign(item, oldPosition, { moved: false });
    return;
  }
  for (const other of collisions) {
    if (other.moved) continue;
    if (other.static) moveItemAwayFromCollision(items, other, item, rules, isUserAction);
    else moveItemAwayFromCollision(items, item, other, rules, isUserAction);
  }
}

function isMovingTowardsStart(
  oldPosition: Required<TargetPosition>,
  { x, y }: TargetPosition,
  { compactType }: GridRules,
) {
  if (compactType === "vertical") return y !== undefined && oldPosition.y >= y;
  return compactType === "horizontal" && x !== undefined && oldPosition.x >= x;
}

/**
 * Moves `item` away from `collider`: directly in front of it if there is room, and otherwise one row down or
 * one column to the right.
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
  const nestedRules = { ...rules, preventCollision: collider.static === true };
  const positionInFront = Math.max(collider[axis] - item[size], 0);
  const isFree = findCollisions(items, { ...item, [axis]: positionInFront, i: "" }).length === 0;
  const canSwap = isUserAction && isFree;
  moveItem(items, item, { [axis]: canSwap ? positionInFront : item[axis] + 1 }, nestedRules, false);
}
