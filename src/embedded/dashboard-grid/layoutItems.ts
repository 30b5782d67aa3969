/** The side or corner at which a cell is resized, as on a compass. */
type Direction = "n" | "ne" | "e" | "se" | "s" | "sw" | "w" | "nw";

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
  /** It is being moved, or was just pushed aside. */
  readonly moved?: boolean | undefined;
  /** Others move around it. */
  readonly static?: boolean | undefined;
  /** Without these two, what the whole grid allows counts. */
  readonly isDraggable?: boolean | undefined;
  readonly isResizable?: boolean | undefined;
  readonly resizeHandles?: readonly Direction[] | undefined;
  /** Finds the part of the cell by which it is dragged. Without it that is the whole cell. */
  readonly draggableHandle?: string | undefined;
  /** Drawn above all others, with a border of its own. */
  readonly absoluteLayout?: boolean | undefined;
}

type GridItems = readonly LayoutItem[];

/** The first row below all cells. */
export function layoutBottom(layout: GridItems): number {
  return Math.max(0, ...layout.map(({ y, h }) => y + h));
}
