import type { CSSProperties, HTMLAttributes, ReactElement, ReactNode, Ref } from "react";
import type { GridShape } from "./layout/geometry.ts";
import type { Direction, GridItems, GridRules, LayoutItem } from "./layout/layoutItems.ts";

/** Where a held cell would come to stand. */
export type Placeholder = Pick<LayoutItem, "i" | "x" | "y" | "w" | "h" | "static"> & {
  /** It is not drawn. */
  readonly placeholder?: boolean;
};

export type GestureCallback = (
  layout: GridItems,
  /** As it was before the gesture. */
  oldItem: LayoutItem,
  /** There is none when the cell has gone meanwhile. */
  item: LayoutItem | undefined,
  /** Only while the cell is moved or resized. */
  placeholder: Placeholder | undefined,
  event: MouseEvent,
  node: HTMLElement,
) => void;

/** An element whose key is the `i` of its place. With `hidden` it has none for now, and stays in the page. */
export type CellElement = ReactElement<
  HTMLAttributes<HTMLElement> & {
    /** Its first place, if the layout has none for it. */
    "data-grid"?: Omit<LayoutItem, "i"> | undefined;
  }
>;

/** What can be said of any grid, whether its columns depend on its width or not. */
export interface CommonSettings {
  /** Of the grid, in pixels. */
  width: number;
  rowHeight?: number;
  maxRows?: number;
  /** The grid is as high as its cells need. Without it, its height is that of its page or `style`. */
  autoSize?: boolean;
  className?: string;
  style?: CSSProperties | undefined;
  innerRef?: Ref<HTMLElement>;
  children?: ReactNode;

  /** Cells keep the places they are given, even over each other. */
  overlappingWidgets?: boolean;
  verticalCompact?: boolean;
  compactType?: GridRules["compactType"];
  preventCollision?: boolean;

  /** For cells whose places say nothing else. */
  isDraggable?: boolean;
  isResizable?: boolean;
  resizeHandles?: readonly Direction[];
  /** Shown in place of the grid's own handles. */
  resizeHandle?: ReactNode;
  /** Finds the parts of cells by which they are never dragged. */
  draggableCancel?: string;
  /** Dragged cells can't leave the grid. */
  isBounded?: boolean;
  /** The size at which the grid is shown, when its page enlarges or shrinks it. Else it is measured. */
  transformScale?: number;
  /** Things from elsewhere in the page, or from other windows, can be dropped on the grid. */
  isDroppable?: boolean;
  /** Stands for such a thing while it is over the grid. */
  droppingItem?: Partial<LayoutItem>;

  /** A cell is pressed, which may still be a tap: then no `onDragStop` follows. */
  onDragStart?: GestureCallback;
  onDrag?: GestureCallback;
  onDragStop?: GestureCallback | undefined;
  onResizeStart?: GestureCallback;
  onResize?: GestureCallback;
  onResizeStop?: GestureCallback;
  /** The layout still has the dropped item. Whoever wants it to stay adds a cell. */
  onDrop?: (layout: GridItems, item: LayoutItem, event: DragEvent) => void;
}

type Pair = readonly [x: number, y: number];

export interface GridSettings extends CommonSettings {
  /** The places of the cells. What a gesture makes of them stays until other places are given. */
  layout?: GridItems;
  cols?: number;
  /** Between two cells, in pixels. */
  margin?: Pair | undefined;
  /** Around all cells. Without it, that is the margin. */
  containerPadding?: Pair | undefined;
  /** Names what the layout is for. A gesture ends when that changes, as its result would be for another. */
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

/** What a cell's own place says wins. */
export function isDraggable(item: LayoutItem, grid: Permissions): boolean {
  return item.isDraggable ?? (!item.static && grid.isDraggable !== false);
}

export function isResizable(item: LayoutItem, grid: Permissions): boolean {
  return item.isResizable ?? (!item.static && grid.isResizable !== false);
}
