import { getElementScale, getPointerScale } from "../ui/elementScale.ts";
import { HeldCell, type LiveGrid, type StartHolding } from "./HeldCell.ts";
import { getCellSizeWithMargin } from "./layout/geometry.ts";
import type { LayoutItem } from "./layout/layoutItems.ts";
import { getGridMetrics, isDraggable, isResizable } from "./settings.ts";

/** The number of columns and rows by which each key moves a cell. */
const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * Moves a cell by one column or row when the user presses an arrow key, or resizes it with Shift. Calls the
 * page's callbacks as for a drag. Returns false if the key has another meaning.
 */
export function moveCellByKey(
  getGrid: () => LiveGrid,
  startHolding: StartHolding,
  item: LayoutItem,
  node: HTMLElement,
  { type, key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent,
): boolean {
  const arrow = ARROWS[key];
  if (!arrow || ctrlKey || altKey || metaKey) return false;
  const { settings } = getGrid();
  const isAllowed = shiftKey ? isResizable(item, settings) : isDraggable(item, settings);
  if (!isAllowed) return false;
  const [x, y] = arrow;
  const metrics = getGridMetrics(settings);
  if (!hasRoom(item, x, y, metrics.cols, shiftKey)) return true;
  const { left, top } = node.getBoundingClientRect();
  const { transformScale = getElementScale(node) } = settings;
  const [column, row] = getCellSizeWithMargin(metrics);
  const zoom = getPointerScale(node);
  const mouseEventAfter = (steps: number) =>
    new MouseEvent(type, {
      clientX: (left + steps * x * column * transformScale) * zoom,
      clientY: (top + steps * y * row * transformScale) * zoom,
    });
  const direction = shiftKey ? "se" : undefined;
  const held = startHolding(
    () => new HeldCell(getGrid, item, node, mouseEventAfter(0), { direction }),
  );
  held?.followPointer(mouseEventAfter(1));
  held?.drop(mouseEventAfter(1));
  return true;
}

function hasRoom(
  item: LayoutItem,
  x: number,
  y: number,
  cols: number,
  isResizing: boolean,
): boolean {
  if (isResizing) return item.w + x >= 1 && item.h + y >= 1 && item.x + item.w + x <= cols;
  return item.x + x >= 0 && item.y + y >= 0 && item.x + item.w + x <= cols;
}
