import { findPointer, scaleOf } from "../ui/scaleOf.ts";
import { pixelRectOf } from "./layout/geometry.ts";
import { followPointer, type Gesture, type GestureLimits, type Point } from "./layout/gestures.ts";
import type { Direction, GridItems, LayoutItem } from "./layout/layoutItems.ts";
import { type GridSettings, type Placeholder, rulesOf, shapeOf } from "./settings.ts";

/** The grid as it is at the moment: all of it may change while a cell is held. */
export interface LiveGrid {
  readonly element: HTMLElement;
  readonly settings: GridSettings;
  readonly layout: GridItems;
  /** Draws the gesture, or none. */
  readonly show: (gesture: Gesture | undefined) => void;
  readonly keep: (layout: GridItems) => void;
}

/** Begins to hold a cell, unless another hand holds one: then it gives nothing. */
export type HoldCell = (begin: () => HeldCell | undefined) => HeldCell | undefined;

interface Grip {
  /** Of the handle by which the cell is resized. */
  readonly direction?: Direction | undefined;
  /** Where in the grid the cell is held, if that is not where the pointer is. */
  readonly from?: Point;
}

/** A cell in somebody's hand. The grid's owner is told of each step. */
export class HeldCell {
  readonly #look: () => LiveGrid;
  readonly #node: HTMLElement;
  readonly #origin: Point;
  /** The layout before the gesture. */
  #before: GridItems;
  #gesture: Gesture;
  #event: MouseEvent;
  #hasMoved = false;
  readonly #end = new AbortController();

  constructor(
    look: () => LiveGrid,
    item: LayoutItem,
    node: HTMLElement,
    event: MouseEvent,
    { direction, from }: Grip,
  ) {
    const grid = look();
    const rect = pixelRectOf(item, shapeOf(grid.settings));
    this.#look = look;
    this.#node = node;
    this.#event = event;
    this.#before = grid.layout;
    this.#gesture = { oldItem: item, direction, layout: grid.layout, rect };
    this.#origin = from ?? pointIn(grid, event);
    this.#tell("Start");
  }

  /** Whoever moves the cell has to stop then: the grid may take it out of the hand. */
  get ended(): AbortSignal {
    return this.#end.signal;
  }

  get isOver(): boolean {
    return this.ended.aborted;
  }

  /** Its cell was taken off the page meanwhile. */
  get isGone(): boolean {
    return !this.isOver && !this.#node.isConnected;
  }

  /** What the gesture has made of it so far. */
  get layout(): GridItems {
    return this.#gesture.layout;
  }

  follow(event: MouseEvent): void {
    if (this.isOver) return;
    const grid = this.#look();
    if (!this.#hasMoved) this.#takeNewPlaces(grid.layout);
    this.#hasMoved = true;
    this.#event = event;
    const { x, y } = pointIn(grid, event);
    const distance = { x: x - this.#origin.x, y: y - this.#origin.y };
    this.#gesture = followPointer(this.#gesture, distance, limitsOf(grid, this.#gesture.oldItem));
    this.#tell("");
    grid.show(this.#gesture);
  }

  /** The cell stays where it is. */
  release(event: MouseEvent): void {
    this.#event = event;
    this.#finish();
  }

  /** Everything goes back to where it was. */
  putBack(): void {
    this.#gesture = { ...this.#gesture, layout: this.#before };
    this.#finish();
  }

  /** Between the press and the first step, the owner may have arranged the cells anew. */
  #takeNewPlaces(layout: GridItems): void {
    const oldItem = layout.find(({ i }) => i === this.#gesture.oldItem.i) ?? this.#gesture.oldItem;
    this.#before = layout;
    this.#gesture = { ...this.#gesture, oldItem, layout };
  }

  #finish(): void {
    if (this.isOver) return;
    this.#end.abort();
    const { keep, show } = this.#look();
    if (this.#hasMoved) keep(this.#gesture.layout);
    show(undefined);
    // A press on a cell may have been a tap, one on a handle is always meant to resize.
    if (this.#hasMoved || this.#gesture.direction) this.#tell("Stop");
  }

  #tell(phase: "Start" | "" | "Stop"): void {
    const { layout, oldItem, direction } = this.#gesture;
    // The cell may have gone meanwhile.
    const item = this.#node.isConnected ? layout.find(({ i }) => i === oldItem.i) : undefined;
    const placeholder = phase === "" && item ? placeholderOf(item, direction) : undefined;
    const tell = this.#look().settings[`on${direction ? "Resize" : "Drag"}${phase}`];
    tell?.(layout, oldItem, item, placeholder, this.#event, this.#node);
  }
}

/** Relative to the grid, as the page may be scrolled meanwhile. */
export function pointIn({ element, settings }: LiveGrid, event: MouseEvent): Point {
  const { left, top } = element.getBoundingClientRect();
  const { transformScale = scaleOf(element) } = settings;
  const [x, y] = findPointer(event, element);
  return { x: (x - left) / transformScale, y: (y - top) / transformScale };
}

function limitsOf({ element, settings }: LiveGrid, { isBounded }: LayoutItem): GestureLimits {
  const hasBounds = settings.isBounded && isBounded !== false;
  const area = hasBounds ? { width: settings.width, height: element.clientHeight } : undefined;
  return { shape: shapeOf(settings), rules: rulesOf(settings), area };
}

function placeholderOf(item: LayoutItem, direction: Direction | undefined): Placeholder {
  const { i, x, y, w, h, absoluteLayout } = item;
  const mark = direction ? { static: true } : { placeholder: !absoluteLayout };
  return { i, x, y, w, h, ...mark };
}
