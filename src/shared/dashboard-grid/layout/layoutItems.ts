/** The side or corner at which a cell is resized, as on a compass. */
export type Direction = "n" | "ne" | "e" | "se" | "s" | "sw" | "w" | "nw";

/** One cell's place, in columns and rows. */
export interface LayoutItem {
  /** The key of its cell. */
  readonly i: string;
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly minW?: number | undefined;
  readonly maxW?: number | undefined;
  readonly minH?: number | undefined;
  readonly maxH?: number | undefined;
  /** It has been moved since the layout was last compacted. */
  readonly moved?: boolean | undefined;
  /** Others move around it, and it stays unless it is itself said to be draggable or resizable. */
  readonly static?: boolean | undefined;
  readonly isDraggable?: boolean | undefined;
  readonly isResizable?: boolean | undefined;
  readonly resizeHandles?: readonly Direction[] | undefined;
  /** False lets it be dragged out of a grid that keeps the others within it. */
  readonly isBounded?: boolean | undefined;
  /** Finds the part of the cell by which it is dragged. Without it that is the whole cell. */
  readonly draggableHandle?: string | undefined;
  /** Drawn above all others, with a border of its own. */
  readonly absoluteLayout?: boolean | undefined;
}

/** The places of all cells of a grid, in the order of the cells. */
export type GridItems = readonly LayoutItem[];

export interface GridRules {
  readonly cols: number;
  /** Cells keep the places they are given, whatever lies there. The other rules then change nothing. */
  readonly overlappingWidgets: boolean;
  /** Where cells float to when there is room. */
  readonly compactType: "vertical" | "horizontal" | null;
  /** A cell can't be moved or enlarged onto others, in place of pushing them aside. */
  readonly preventCollision: boolean;
}

/** An item of a layout that an operation has copied, and so may change. */
export type Draft = { -readonly [Field in keyof LayoutItem]: LayoutItem[Field] };

export function copyLayout(layout: GridItems): Draft[] {
  return layout.map((item) => ({ ...item }));
}

/** The first row below all cells. */
export function layoutBottom(layout: GridItems): number {
  return Math.max(0, ...layout.map(({ y, h }) => y + h));
}

/** They lie over each other. Edges may touch. */
export function layoutItemsCollide(one: LayoutItem, other: LayoutItem): boolean {
  if (one.i === other.i) return false;
  const isBeside = one.x + one.w <= other.x || other.x + other.w <= one.x;
  const isAbove = one.y + one.h <= other.y || other.y + other.h <= one.y;
  return !isBeside && !isAbove;
}

export function allCollisions<Item extends LayoutItem>(
  layout: readonly Item[],
  item: LayoutItem,
): Item[] {
  return layout.filter((each) => layoutItemsCollide(each, item));
}

/** In the order in which cells are compacted: row by row, or column by column. */
export function orderLayoutItems<Item extends LayoutItem>(
  layout: readonly Item[],
  compactType: GridRules["compactType"],
): Item[] {
  return compactType === "horizontal"
    ? layout.toSorted((one, other) => one.x - other.x || one.y - other.y)
    : layout.toSorted((one, other) => one.y - other.y || one.x - other.x);
}
