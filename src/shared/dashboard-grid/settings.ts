import type { CSSProperties, HTMLAttributes, ReactElement, ReactNode, Ref } from "react";
import type { GridShape } from "./layout/geometry.ts";
import type { Direction, GridItems, GridRules, LayoutItem } from "./layout/layoutItems.ts";

/** Where a held cell will be if the user releases it now. */
export type Placeholder = Pick<LayoutItem, "i" | "x" | "y" | "w" | "h" | "static"> & {
  /** True while the cell is dragged and its placeholder is visible. */
  readonly placeholder?: boolean;
};

export type GestureCallback = (
  layout: GridItems,
  /** The item before the gesture. */
  oldItem: LayoutItem,
  /** Undefined if the cell was removed during the gesture. */
  item: LayoutItem | undefined,
  /** Only set while the cell is moved or resized, not at the start or end. */
  placeholder: Placeholder | undefined,
  event: MouseEvent,
  node: HTMLElement,
) => void;

/**
 * An element whose key is the `i` of its layout item. If it is `hidden`, it has no position, but stays in the
 * page.
 */
export type CellElement = ReactElement<
  HTMLAttributes<HTMLElement> & {
    /** The position if the layout has none for this cell. */
    "data-grid"?: Omit<LayoutItem, "i"> | undefined;
  }
>;

/** The settings of both kinds of grids: those whose columns depend on the width, and all others. */
export interface CommonSettings {
  /** In pixels. */
  width: number;
  rowHeight?: number;
  maxRows?: number;
  /** Whether the grid is as high as its cells need. With false, `style` or the page determines its height. */
  autoSize?: boolean;
  className?: string;
  style?: CSSProperties | undefined;
  innerRef?: Ref<HTMLElement>;
  children?: ReactNode;

  /** Whether cells may overlap. True by default. */
  overlappingWidgets?: boolean;
  verticalCompact?: boolean;
  compactType?: GridRules["compactType"];
  preventCollision?: boolean;

  /** For cells whose layout items don't say anything else. */
  isDraggable?: boolean;
  isResizable?: boolean;
  resizeHandles?: readonly Direction[];
  /** Replaces the grid's own handles. */
  resizeHandle?: ReactNode;
  /** A selector for the parts of cells by which the user can't drag them. */
  draggableCancel?: string;
  /** Whether dragged cells must stay inside the grid. */
  isBounded?: boolean;
  /** The factor by which the page enlarges the grid. By default, it is measured. */
  transformScale?: number;
  /** Whether the user can drop things from elsewhere in the page, or from other windows, on the grid. */
  isDroppable?: boolean;
  /** The layout item for a thing from elsewhere, while it is over the grid. */
  droppingItem?: Partial<LayoutItem>;

  /** Called when a cell is pressed. If that was only a tap, `onDragStop` is not called. */
  onDragStart?: GestureCallback;
  onDrag?: GestureCallback;
  onDragStop?: GestureCallback | undefined;
  onResizeStart?: GestureCallback;
  onResize?: GestureCallback;
  onResizeStop?: GestureCallback;
  /** `layout` contains the dropped item. To keep it, add a cell for it. */
  onDrop?: (layout: GridItems, item: LayoutItem, event: DragEvent) => void;
}

type Pair = readonly [x: number, y: number];

export interface GridSettings extends CommonSettings {
  /** The positions of the cells. Changes by the user stay until another layout is given. */
  layout?: GridItems;
  cols?: number;
  /** Between two cells, in pixels. */
  margin?: Pair | undefined;
  /** Around all cells, in pixels. By default, this is the same as `margin`. */
  containerPadding?: Pair | undefined;
  /**
   * The name of the breakpoint that the layout belongs to. If it changes, the current gesture ends, because
   * its result would belong to the previous breakpoint.
   */
  breakpoint?: string | undefined;
  onLayoutChange?: (layout: GridItems) => void;
}

export function shapeOf(settings: GridSettings): GridShape {
  const { width, cols = 12, rowHeight = 150, margin = [10, 10] } = settings;
  const { containerPadding = margin, maxRows = Number.POSITIVE_INFINITY } = settings;
  return { width, cols, rowHeight, margin, containerPadding, maxRows };
}

export function rulesOf(settings: Omit<GridSettings, "width">): GridRules {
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

/** The setting of a cell overrides that of the grid. */
export function isDraggable(item: LayoutItem, grid: Permissions): boolean {
  return item.isDraggable ?? (!item.static && grid.isDraggable !== false);
}

export function isResizable(item: LayoutItem, grid: Permissions): boolean {
  return item.isResizable ?? (!item.static && grid.isResizable !== false);
}
