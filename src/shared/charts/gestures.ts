import { TAP_TOLERANCE_PX } from "../core/tapTolerance.ts";

/** A longer touch is not a tap. */
const MAX_TAP_MS = 250;
/** Two taps with a pause in this range are a double tap. The second tap is ignored. */
const DOUBLE_TAP_MS = { min: 100, max: 500 };

export interface Position {
  readonly x: number;
  readonly y: number;
}

/** Whether a movement is more vertical than horizontal. */
export function isMostlyVertical({ x, y }: Position): boolean {
  return Math.abs(y) > Math.abs(x);
}

export interface Drag {
  move(to: Position): void;
  end(at: Position): void;
  cancel(): void;
}

export interface GestureHandlers {
  tap(at: Position): void;
  /** Called when the finger has moved too far for a tap. Returns undefined if the drag has no effect. */
  startDrag(from: Position, to: Position): Drag | undefined;
}

type State =
  | { readonly name: "idle" }
  | { readonly name: "pressed"; readonly at: Position; readonly since: number }
  | { readonly name: "dragging"; readonly drag: Drag | undefined }
  /** Several fingers are on the chart. Ignore them until the last one is lifted. */
  | { readonly name: "several" };

export interface PointerInput extends Position {
  readonly id: number;
  readonly time: number;
  /** A mouse click counts however long the button is held. A long touch is not a tap. */
  readonly isMouse?: boolean;
}

function isNear(one: Position, other: Position): boolean {
  return Math.hypot(one.x - other.x, one.y - other.y) <= TAP_TOLERANCE_PX;
}

/** Distinguishes taps from drags, for all kinds of pointers. */
export class GestureRecognizer {
  readonly #handlers: GestureHandlers;
  readonly #pointerIds = new Set<number>();
  #state: State = { name: "idle" };
  #lastTap: PointerInput | undefined;

  constructor(handlers: GestureHandlers) {
    this.#handlers = handlers;
  }

  onPointerDown(input: PointerInput): void {
    this.#pointerIds.add(input.id);
    if (this.#pointerIds.size > 1) {
      this.#cancelDrag();
      this.#state = { name: "several" };
      return;
    }
    this.#state = { name: "pressed", at: input, since: input.time };
  }

  onPointerMove(input: PointerInput): void {
    const state = this.#state;
    if (state.name === "dragging") state.drag?.move(input);
    if (state.name !== "pressed" || isNear(state.at, input)) return;
    const drag = this.#handlers.startDrag(state.at, input);
    this.#state = { name: "dragging", drag };
    drag?.move(input);
  }

  onPointerUp(input: PointerInput): void {
    this.#pointerIds.delete(input.id);
    const state = this.#state;
    if (this.#pointerIds.size > 0) return;
    this.#state = { name: "idle" };
    if (state.name === "dragging") state.drag?.end(input);
    if (state.name !== "pressed") return;
    if (input.isMouse || input.time - state.since < MAX_TAP_MS) this.#reportTap(input);
  }

  onPointerCancel(pointerId: number): void {
    this.#pointerIds.delete(pointerId);
    this.#cancelDrag();
    if (this.#pointerIds.size === 0) this.#state = { name: "idle" };
  }

  /** Call when the dragged shapes have been replaced. The rest of the drag is then ignored. */
  ignoreRestOfDrag(): void {
    if (this.#state.name !== "dragging") return;
    this.#state.drag?.cancel();
    this.#state = { name: "dragging", drag: undefined };
  }

  #cancelDrag(): void {
    if (this.#state.name === "dragging") this.#state.drag?.cancel();
    this.#state = { name: "several" };
  }

  #reportTap(input: PointerInput): void {
    const last = this.#lastTap;
    const pause = last ? input.time - last.time : Number.POSITIVE_INFINITY;
    if (last && isNear(last, input) && pause > DOUBLE_TAP_MS.min && pause < DOUBLE_TAP_MS.max) {
      this.#lastTap = undefined;
      return;
    }
    this.#lastTap = input;
    this.#handlers.tap(input);
  }
}
