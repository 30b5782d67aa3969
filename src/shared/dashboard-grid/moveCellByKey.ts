import { getIgnoredZoom, scaleOf } from "../ui/scaleOf.ts";
import { HeldCell, type HoldCell, type LiveGrid } from "./HeldCell.ts";
import { cellDistances } from "./layout/geometry.ts";
import type { LayoutItem } from "./layout/layoutItems.ts";
import { isDraggable, isResizable, shapeOf } from "./settings.ts";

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
  look: () => LiveGrid,
  hold: HoldCell,
  item: LayoutItem,
  node: HTMLElement,
  { type, key, shiftKey, ctrlKey, altKey, metaKey }: KeyboardEvent,
): boolean {
  const arrow = ARROWS[key];
  if (!arrow || ctrlKey || altKey || metaKey) return false;
  const { settings } = look();
  const isAllowed = shiftKey ? isResizable(item, settings) : isDraggable(item, settings);
  if (!isAllowed) return false;
  const [x, y] = arrow;
  const shape = shapeOf(settings);
  if (!hasRoom(item, x, y, shape.cols, shiftKey)) return true;
  const { left, top } = node.getBoundingClientRect();
  const { transformScale = scaleOf(node) } = settings;
  const [column, row] = cellDistances(shape);
  const zoom = getIgnoredZoom(node);
  const at = (steps: number) =>
    new MouseEvent(type, {
      clientX: (left + steps * x * column * transformScale) * zoom,
      clientY: (top + steps * y * row * transformScale) * zoom,
    });
  const direction = shiftKey ? "se" : undefined;
  const held = hold(() => new HeldCell(look, item, node, at(0), { direction }));
  held?.follow(at(1));
  held?.release(at(1));
  return true;
}

function hasRoom(item: LayoutItem, x: number, y: number, cols: number, grows: boolean): boolean {
  if (grows) return item.w + x >= 1 && item.h + y >= 1 && item.x + item.w + x <= cols;
  return item.x + x >= 0 && item.y + y >= 0 && item.x + item.w + x <= cols;
}
