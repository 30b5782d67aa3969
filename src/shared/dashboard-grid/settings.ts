import type { CSSProperties, HTMLAttributes, ReactElement, ReactNode, Ref } from "react";
import type { GridMetrics } from "./layout/geometry.ts";
import type { Direction, GridItems, GridRules, LayoutItem } from "./layout/layoutItems.ts";

/** The position that a held cell will get if the user releases it now. */
export type Placeholder = Pick<LayoutItem, "i" | "x" | "y" | "w" | "h" | "static"> & {
  /** True if a placeholder is visible at this position while the user drags the cell. */
  readonly placeholder?: boolean;
};

export type GestureCallback = (
  layout: GridItems,
  /** The item as it was before the gesture. */
  oldItem: LayoutItem,
  /** Undefined if the page has removed the cell during the gesture. */
  item: LayoutItem | undefined,
  /** Only set for `onDrag` and `onResize`. */
  placeholder: Placeholder | undefined,
  event: MouseEvent,
  node: HTMLElement,
) => void;

/**
 * An element in the grid. Its `key` is the `i` of its layout item. A `hidden` element has no position, but
 * stays in the page.
 */
export type CellElement = ReactElement<
  HTMLAttributes<HTMLElement> & {
    /** The position and size if the layout contains no item for this cell. */
    "data-grid"?: Omit<LayoutItem, "i"> | undefined;
  }
>;

/** The settings of all grids, with or without breakpoints. */
export interface CommonSettings {
  /** In pixels. */
  width: number;
  rowHeight?: number;
  maxRows?: number;
  /** Whether the grid is as high as its cells need. If false, `style` or the page determines its height. */
  autoSize?: boolean;
  className?: string;
  style?: CSSProperties | undefined;
  innerRef?: Ref<HTMLElement>;
  children?: ReactNode;

  /** If true, which is the default, cells may overlap, and the next three settings have no effect. */
  overlappingWidgets?: boolean;
  verticalCompact?: boolean;
  compactType?: GridRules["compactType"];
  preventCollision?: boolean;

  /** The next three settings apply to cells whose layout items don't set them. */
  isDraggable?: boolean;
  isResizable?: boolean;
  resizeHandles?: readonly Direction[];
  /** The content of the resize handles. Replaces the two lines that they show by default. */
  resizeHandle?: ReactNode;
  /** A selector for parts of the cells that can't be dragged, such as buttons. */
  draggableCancel?: string;
  /** Whether the user can't drag cells out of the grid. */
  isBounded?: boolean;
  /** The factor by which the page has scaled the grid. By default, it is measured. */
  transformScale?: number;
  /** Whether the user can drop things on the grid that are not cells, such as links or files. */
  isDroppable?: boolean;
  /** The layout item of a dragged link or file while it is over the grid. */
  droppingItem?: Partial<LayoutItem>;

  /** Called when a cell is pressed. After a tap, `onDragStop` is not called. */
  onDragStart?: GestureCallback;
  onDrag?: GestureCallback;
  onDragStop?: GestureCallback | undefined;
  onResizeStart?: GestureCallback;
  onResize?: GestureCallback;
  onResizeStop?: GestureCallback;
  /**
   * Called when the user has dropped a link or file, for which `layout` contains an item. To show it
   * permanently, the page must add a cell with the same key.
   */
  onDrop?: (layout: GridItems, item: LayoutItem, event: DragEvent) => void;
}

type Pair = readonly [x: number, y: number];

export interface GridSettings extends CommonSettings {
  /** The positions and sizes of the cells. Changes by the user stay until the page passes another layout. */
  layout?: GridItems;
  cols?: number;
  /** Between two cells, in pixels. */
  margin?: Pair | undefined;
  /** Around all cells, in pixels. The same as `margin` by default. */
  containerPadding?: Pair | undefined;
  /**
   * The name of the current breakpoint. If it changes while the user drags a cell, the drag ends, because its
   * result would belong to the previous breakpoint.
   */
  breakpoint?: string | undefined;
  onLayoutChange?: (layout: GridItems) => void;
}

export function getGridMetrics(settings: GridSettings): GridMetrics {
  const { width, cols = 12, rowHeight = 150, margin = [10, 10] } = settings;
  const { containerPadding = margin, maxRows = Number.POSITIVE_INFINITY } = settings;
  return { width, cols, rowHeight, margin, containerPadding, maxRows };
}

export function getGridRules(settings: Omit<GridSettings, "width">): GridRules {
  const { cols = 12, overlappingWidgets = true, preventCollision = false } = settings;
  const { compactType = "vertical", verticalCompact } = settings;
  return {
    cols,
    overlappingWidgets,
    preventCollision,
    compactType: verticalCompact === false ? null : compactType,
  };
}

type Permissions = Pick<GridSettings, "isDraggable" | "isResizable">;

/** The layout item of a cell can override the setting of the grid. */
export function isDraggable(item: LayoutItem, grid: Permissions): boolean {
  return item.isDraggable ?? (!item.static && grid.isDraggable !== false);
}

export function isResizable(item: LayoutItem, grid: Permissions): boolean {
  return item.isResizable ?? (!item.static && grid.isResizable !== false);
}
