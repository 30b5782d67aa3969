import { compactLayout } from "./compactLayout.ts";
import {
  type GridMetrics,
  limitToAllowedSize,
  moveIntoArea,
  nearestPosition,
  nearestSize,
  type PixelRect,
  pixelRectOf,
} from "./geometry.ts";
import type { Direction, GridItems, GridRules, LayoutItem } from "./layoutItems.ts";
import { moveLayoutItem } from "./moveLayoutItem.ts";
import { resizeLayoutItem } from "./resizeLayoutItem.ts";

/** A cell that the user is moving or, with a `direction`, resizing. */
export interface Gesture {
  readonly oldItem: LayoutItem;
  readonly direction?: Direction | undefined;
  /** The layout as it would be if the user released the cell now. */
  readonly layout: GridItems;
  /**
   * Where the cell is drawn. It follows the pointer, and only jumps to a column and row when the user
   * releases it.
   */
  readonly rect: PixelRect;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface GestureLimits {
  readonly metrics: GridMetrics;
  readonly rules: GridRules;
  /** The area that a dragged cell can't leave. */
  readonly area?: Pick<PixelRect, "width" | "height"> | undefined;
}

/** Returns the gesture as it is when the pointer has moved by `distance` since the cell was pressed. */
export function updateGesture(
  gesture: Gesture,
  distance: Point,
  { metrics, rules, area }: GestureLimits,
): Gesture {
  const { oldItem, direction } = gesture;
  const start = pixelRectOf(oldItem, metrics);
  if (!direction) {
    const unlimited = { ...start, left: start.left + distance.x, top: start.top + distance.y };
    const rect = area ? moveIntoArea(unlimited, area) : unlimited;
    const position = nearestPosition(rect, oldItem, metrics);
    const layout = moveLayoutItem(gesture.layout, oldItem.i, position, rules);
    return { ...gesture, rect, layout: compactLayout(layout, rules) };
  }
  const rect = limitToAllowedSize(resizeRect(start, distance, direction), oldItem, metrics);
  const size = nearestSize(rect, oldItem, metrics);
  const layout = resizeLayoutItem(gesture.layout, oldItem.i, size, rules);
  return { ...gesture, rect, layout: compactLayout(layout, rules) };
}

/**
 * Only changes the size. The top left corner stays where it is, even if the user drags a handle on the left
 * or at the top.
 */
function resizeRect(start: PixelRect, { x, y }: Point, direction: Direction): PixelRect {
  const widthChange = direction.includes("e") ? x : direction.includes("w") ? -x : 0;
  const heightChange = direction.includes("s") ? y : direction.includes("n") ? -y : 0;
  return { ...start, width: start.width + widthChange, height: start.height + heightChange };
}
