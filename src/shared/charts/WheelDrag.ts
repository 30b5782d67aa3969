import { type Drag, isMostlyVertical, type Position } from "./gestures.ts";

/**
 * After this time without a wheel event, the drag ends. Browsers don't report when the fingers leave the
 * trackpad.
 */
const WHEEL_END_MS = 150;
const ORIGIN: Position = { x: 0, y: 0 };

/** Turns the events of a wheel or trackpad into a drag, as if a finger moved on the screen. */
export class WheelDrag {
  readonly #startDrag: (by: Position) => Drag | undefined;
  #drag: Drag | undefined;
  #distance = ORIGIN;
  #lastMovement = ORIGIN;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(start: (by: Position) => Drag | undefined) {
    this.#startDrag = start;
  }

  /** Returns false if the chart can't scroll in this direction, so that the page scrolls instead. */
  tryMove(by: Position): boolean {
    // Start a new drag when the user turns back. Otherwise, after scrolling past the end of the members, the
    // user would first have to scroll back by the same distance.
    const isReversed = by.x * this.#lastMovement.x + by.y * this.#lastMovement.y < 0;
    // The first movement is often not straight. If the drag changes between horizontal and vertical, end it,
    // so that the page can scroll instead.
    const hasOtherDirection =
      isMostlyVertical(addPositions(this.#distance, by)) !== isMostlyVertical(this.#distance);
    if (isReversed || hasOtherDirection) this.end();
    this.#drag ??= this.#startDrag(by);
    if (!this.#drag) return false;
    this.#lastMovement = by;
    this.#distance = addPositions(this.#distance, by);
    this.#drag.move(this.#distance);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.end, WHEEL_END_MS);
    return true;
  }

  readonly end = (): void => {
    clearTimeout(this.#timer);
    const [drag, at] = [this.#drag, this.#distance];
    this.#drag = undefined;
    this.#distance = ORIGIN;
    this.#lastMovement = ORIGIN;
    drag?.end(at);
  };
}

function addPositions(one: Position, other: Position): Position {
  return { x: one.x + other.x, y: one.y + other.y };
}
