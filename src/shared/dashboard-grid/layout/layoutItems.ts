/** The side or corner by which a cell is resized. "n" is the top, and "e" the right. */
export type Direction = "n" | "ne" | "e" | "se" | "s" | "sw" | "w" | "nw";

/** The position and size of a cell, in columns and rows. */
export interface LayoutItem {
  /** The `key` of the element that is shown in the cell. */
  readonly i: string;
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly minW?: number | undefined;
  readonly maxW?: number | undefined;
  readonly minH?: number | undefined;
  readonly maxH?: number | undefined;
  /** Whether a move has changed the position since the gaps in the layout were last closed. */
  readonly moved?: boolean | undefined;
  /**
   * If true, other cells move around this one. The user can only drag or resize it if `isDraggable` or
   * `isResizable` is true.
   */
  readonly static?: boolean | undefined;
  readonly isDraggable?: boolean | undefined;
  readonly isResizable?: boolean | undefined;
  readonly resizeHandles?: readonly Direction[] | undefined;
  /** If false, the user can drag this cell out of the grid, even if the grid has bounds for the others. */
  readonly isBounded?: boolean | undefined;
  /** A selector for the part by which the user can drag the cell. By default, any part. */
  readonly draggableHandle?: string | undefined;
  /** If true, the cell is above all others, and has a green border. */
  readonly absoluteLayout?: boolean | undefined;
}

/** A layout: the positions and sizes of all cells. */
export type GridItems = readonly LayoutItem[];

export interface GridRules {
  readonly cols: number;
  /** If true, cells may overlap, and the other rules have no effect. */
  readonly overlappingWidgets: boolean;
  /** The direction in which cells move to close gaps. */
  readonly compactType: "vertical" | "horizontal" | null;
  /** If true, the user can't move or enlarge a cell onto others. If false, the others are pushed aside. */
  readonly preventCollision: boolean;
}

/** A copy of a layout item that can be changed. */
export type MutableLayoutItem = { -readonly [Field in keyof LayoutItem]: LayoutItem[Field] };

export function copyLayout(layout: GridItems): MutableLayoutItem[] {
  return layout.map((item) => ({ ...item }));
}

/** Returns the number of rows that the cells occupy. */
export function countLayoutRows(layout: GridItems): number {
  return Math.max(0, ...layout.map(({ y, h }) => y + h));
}

/** Whether two cells overlap. Cells that only touch each other don't. */
export function layoutItemsCollide(one: LayoutItem, other: LayoutItem): boolean {
  if (one.i === other.i) return false;
  const isBeside = one.x + one.w <= other.x || other.x + other.w <= one.x;
  const isAbove = one.y + one.h <= other.y || other.y + other.h <= one.y;
  return !isBeside && !isAbove;
}

export function findCollisions<Item extends LayoutItem>(
  layout: readonly Item[],
  item: LayoutItem,
): Item[] {
  return layout.filter((each) => layoutItemsCollide(each, item));
}

/** Sorts the cells row by row or, if gaps are closed horizontally, column by column. */
export function sortLayoutItems<Item extends LayoutItem>(
  layout: readonly Item[],
  compactType: GridRules["compactType"],
): Item[] {
  return compactType === "horizontal"
    ? layout.toSorted((one, other) => one.x - other.x || one.y - other.y)
    : layout.toSorted((one, other) => one.y - other.y || one.x - other.x);
}
