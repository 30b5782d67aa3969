import type { ReactNode } from "react";
import type { LayoutItem } from "./layout/layoutItems.ts";

/** The position and size of a widget at one breakpoint, in columns and rows. */
interface StoredPosition {
  readonly breakpointName?: string;
  readonly position?: { readonly x?: number; readonly y?: number };
  readonly size?: { readonly width?: number; readonly height?: number };
}

/** A widget on the grid, as the page describes it. */
export interface DynamicWidgetEntry {
  /** Unique within the grid. If it changes, the widget is rendered from scratch. */
  readonly key: string;
  readonly renderable: ReactNode;
  /** One for each breakpoint. */
  readonly layouts?: readonly StoredPosition[] | undefined;
  readonly zIndex?: number | undefined;
  /** Whether the widget is hidden temporarily. Its elements stay in the page. */
  readonly isHidden?: boolean | undefined;
  readonly isDraggable?: boolean | undefined;
  readonly isResizable?: boolean | undefined;
  /** A selector for the part by which the user can drag the widget. By default, any part. */
  readonly draggableHandle?: string | undefined;
  /** The name that is shown while the user drags the widget to another grid. */
  readonly title?: string | undefined;
  /** Whether the user can move the widget from the dashboard's own grid into a tab. */
  readonly canBePlacedInTabGroup?: boolean | undefined;
}

/**
 * Returns the position of a widget at this breakpoint. A widget without a stored position is in the top left
 * corner.
 */
export function layoutItemOf(
  entry: DynamicWidgetEntry,
  breakpointName: string | undefined,
  useEmbeddedWidgets = false,
): LayoutItem {
  const stored = entry.layouts?.findLast((each) => each.breakpointName === breakpointName);
  return {
    i: entry.key,
    x: toInteger(stored?.position?.x, 0),
    y: toInteger(stored?.position?.y, 0),
    w: toInteger(stored?.size?.width, 1),
    h: toInteger(stored?.size?.height, 1),
    isDraggable: entry.isDraggable ?? false,
    isResizable: entry.isResizable ?? false,
    draggableHandle: useEmbeddedWidgets ? ".widget-drag-handle" : entry.draggableHandle,
  };
}

/**
 * Returns an integer that is not below the minimum. Stored positions may be texts or fractions, and sizes may
 * be missing.
 */
function toInteger(value: unknown, min: number): number {
  return Math.max(min, Math.round(Number(value)) || min);
}
