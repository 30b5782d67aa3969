import type { ReactNode } from "react";
import type { LayoutItem } from "./layout/layoutItems.ts";

/** Where a widget stands at one breakpoint, in columns and rows. */
interface StoredPlace {
  readonly breakpointName?: string;
  readonly position?: { readonly x?: number; readonly y?: number };
  readonly size?: { readonly width?: number; readonly height?: number };
}

/** A widget on the grid, as its host describes it. */
export interface DynamicWidgetEntry {
  /** No other on the same grid has it. A widget that keeps it keeps its elements. */
  readonly key: string;
  readonly renderable: ReactNode;
  /** One for each breakpoint. */
  readonly layouts?: readonly StoredPlace[] | undefined;
  readonly zIndex?: number | undefined;
  /** It has no place for now, and keeps its elements out of sight. */
  readonly isHidden?: boolean | undefined;
  readonly isDraggable?: boolean | undefined;
  readonly isResizable?: boolean | undefined;
  /** Finds the part of the widget by which it is dragged. Without it that is the whole widget. */
  readonly draggableHandle?: string | undefined;
  /** Names the widget while it is on its way to another grid. */
  readonly title?: string | undefined;
  /** It may leave the dashboard's own grid for one in a tab. */
  readonly canBePlacedInTabGroup?: boolean | undefined;
}

/** A widget without a place of its own at this breakpoint stands in the first corner. */
export function layoutItemOf(
  entry: DynamicWidgetEntry,
  breakpointName: string | undefined,
  useEmbeddedWidgets = false,
): LayoutItem {
  const place = entry.layouts?.findLast((each) => each.breakpointName === breakpointName);
  return {
    i: entry.key,
    x: wholeNumber(place?.position?.x, 0),
    y: wholeNumber(place?.position?.y, 0),
    w: wholeNumber(place?.size?.width, 1),
    h: wholeNumber(place?.size?.height, 1),
    isDraggable: entry.isDraggable ?? false,
    isResizable: entry.isResizable ?? false,
    draggableHandle: useEmbeddedWidgets ? ".widget-drag-handle" : entry.draggableHandle,
  };
}

/** A place that was stored as a text, a fraction or without a size must not hide its widget. */
function wholeNumber(value: unknown, least: number): number {
  return Math.max(least, Math.round(Number(value)) || least);
}
