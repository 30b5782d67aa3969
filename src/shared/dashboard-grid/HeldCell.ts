import { getElementScale, getPointerPosition } from "../ui/elementScale.ts";
import { pixelRectOf } from "./layout/geometry.ts";
import { type Gesture, type GestureLimits, type Point, updateGesture } from "./layout/gestures.ts";
import type { Direction, GridItems, LayoutItem } from "./layout/layoutItems.ts";
import { type GridSettings, getGridMetrics, getGridRules, type Placeholder } from "./settings.ts";

/**
 * The current state of the grid. Get it again for each event, because the page may change it while the user
 * holds a cell.
 */
export interface LiveGrid {
  readonly element: HTMLElement;
  readonly settings: GridSettings;
  readonly layout: GridItems;
  /** Draws the held cell and its placeholder. Pass undefined when the user has released the cell. */
  readonly setGesture: (gesture: Gesture | undefined) => void;
  readonly setLayout: (layout: GridItems) => void;
}

/**
 * Calls `createCell`, and returns the cell that the user now holds. Returns undefined if another finger is
 * already holding a cell.
 */
export type StartHolding = (createCell: () => HeldCell | undefined) => HeldCell | undefined;

interface HoldOptions {
  /** The side or corner that the user drags to resize the cell. Undefined if the user moves the cell. */
  readonly direction?: Direction | undefined;
  /** The point of the grid at which the user holds the cell. By default, the position of the pointer. */
  readonly heldPoint?: Point;
}

/** A cell that the user is dragging or resizing. Calls the callbacks of the page at each step. */
export class HeldCell {
  readonly #getGrid: () => LiveGrid;
  readonly #node: HTMLElement;
  readonly #origin: Point;
  /** The layout before the gesture. */
  #initialLayout: GridItems;
  #gesture: Gesture;
  #event: MouseEvent;
  #hasMoved = false;
  readonly #end = new AbortController();

  constructor(
    getGrid: () => LiveGrid,
    item: LayoutItem,
    node: HTMLElement,
    event: MouseEvent,
    { direction, heldPoint }: HoldOptions,
  ) {
    const grid = getGrid();
    const rect = pixelRectOf(item, getGridMetrics(grid.settings));
    this.#getGrid = getGrid;
    this.#node = node;
    this.#event = event;
    this.#initialLayout = grid.layout;
    this.#gesture = { oldItem: item, direction, layout: grid.layout, rect };
    this.#origin = heldPoint ?? pointerPositionIn(grid, event);
    this.#callPageCallback("Start");
  }

  /**
   * Aborts when the user releases the cell, or when the grid ends the gesture, for example because the cell
   * was removed.
   */
  get ended(): AbortSignal {
    return this.#end.signal;
  }

  get hasEnded(): boolean {
    return this.ended.aborted;
  }

  /** Whether the cell was removed from the page during the gesture. */
  get isRemoved(): boolean {
    return !this.hasEnded && !this.#node.isConnected;
  }

  /** The layout as it would be if the user released the cell now. */
  get layout(): GridItems {
    return this.#gesture.layout;
  }

  followPointer(event: MouseEvent): void {
    if (this.hasEnded) return;
    const grid = this.#getGrid();
    if (!this.#hasMoved) this.#setInitialLayout(grid.layout);
    this.#hasMoved = true;
    this.#event = event;
    const { x, y } = pointerPositionIn(grid, event);
    const distance = { x: x - this.#origin.x, y: y - this.#origin.y };
    this.#gesture = updateGesture(
      this.#gesture,
      distance,
      getGestureLimits(grid, this.#gesture.oldItem),
    );
    this.#callPageCallback("");
    grid.setGesture(this.#gesture);
  }

  /** Ends the gesture. The cell stays at its new position. */
  drop(event: MouseEvent): void {
    this.#event = event;
    this.#endGesture();
  }

  /** Ends the gesture, and restores the previous layout. */
  putBack(): void {
    this.#gesture = { ...this.#gesture, layout: this.#initialLayout };
    this.#endGesture();
  }

  /**
   * Starts the gesture from the current layout, because the page may have changed it since the cell was
   * pressed.
   */
  #setInitialLayout(layout: GridItems): void {
    const oldItem = layout.find(({ i }) => i === this.#gesture.oldItem.i) ?? this.#gesture.oldItem;
    this.#initialLayout = layout;
    this.#gesture = { ...this.#gesture, oldItem, layout };
  }

  #endGesture(): void {
    if (this.hasEnded) return;
    this.#end.abort();
    const { setLayout, setGesture } = this.#getGrid();
    if (this.#hasMoved) setLayout(this.#gesture.layout);
    setGesture(undefined);
    // Without a movement, a press on a cell is a tap, so `onDragStop` isn't called. A press on a resize
    // handle is always followed by `onResizeStop`.
    if (this.#hasMoved || this.#gesture.direction) this.#callPageCallback("Stop");
  }

  #callPageCallback(phase: "Start" | "" | "Stop"): void {
    const { layout, oldItem, direction } = this.#gesture;
    // The cell may have been removed during the gesture.
    const item = this.#node.isConnected ? layout.find(({ i }) => i === oldItem.i) : undefined;
    const placeholder = phase === "" && item ? placeholderOf(item, direction) : undefined;
    const callback = this.#getGrid().settings[`on${direction ? "Resize" : "Drag"}${phase}`];
    callback?.(layout, oldItem, item, placeholder, this.#event, this.#node);
  }
}

/**
 * Returns the position of the pointer within the grid. A position in the window would be wrong after the page
 * has scrolled.
 */
export function pointerPositionIn({ element, settings }: LiveGrid, event: MouseEvent): Point {
  const { left, top } = element.getBoundingClientRect();
  const { transformScale = getElementScale(element) } = settings;
  const [x, y] = getPointerPosition(event, element);
  return { x: (x - left) / transformScale, y: (y - top) / transformScale };
}

function getGestureLimits(
  { element, settings }: LiveGrid,
  { isBounded }: LayoutItem,
): GestureLimits {
  const hasBounds = settings.isBounded && isBounded !== false;
  const area = hasBounds ? { width: settings.width, height: element.clientHeight } : undefined;
  return { metrics: getGridMetrics(settings), rules: getGridRules(settings), area };
}

function placeholderOf(item: LayoutItem, direction: Direction | undefined): Placeholder {
  const { i, x, y, w, h, absoluteLayout } = item;
  const flags = direction ? { static: true } : { placeholder: !absoluteLayout };
  return { i, x, y, w, h, ...flags };
}
