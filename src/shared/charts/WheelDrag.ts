import { type Drag, isMostlyVertical, type Position } from "./gestures.ts";

/**
 * After this time without a wheel event, the drag ends. Browsers don't report when the fingers leave the
 * trackpad.
 */
const WHEEL_END_MS = 150;
const START: Position = { x: 0, y: 0 };

/** Turns the events of a wheel or trackpad into a drag, as if a finger moved on the screen. */
export class WheelDrag {
  readonly #start: (by: Position) => Drag | undefined;
  #drag: Drag | undefined;
  #at = START;
  #last = START;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(start: (by: Position) => Drag | undefined) {
    this.#start = start;
  }

  /** Returns false if the chart can't scroll in this direction. The page should then scroll. */
  move(by: Position): boolean {
    // Start a new drag when the user turns back. Otherwise, after scrolling past the end of the members, the
    // user would first have to scroll back by the same distance.
    const turnsBack = by.x * this.#last.x + by.y * this.#last.y < 0;
    // The first movements are often not straight. If the main direction changes, end the drag, so that the
    // page can scroll instead.
    const turnsAcross = isMostlyVertical(sum(this.#at, by)) !== isMostlyVertical(this.#at);
    if (turnsBack || turnsAcross) this.end();
    this.#drag ??= this.#start(by);
    if (!this.#drag) return false;
    this.#last = by;
    this.#at = sum(this.#at, by);
    this.#drag.move(this.#at);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.end, WHEEL_END_MS);
    return true;
  }

  readonly end = (): void => {
    clearTimeout(this.#timer);
    const [drag, at] = [this.#drag, this.#at];
    this.#drag = undefined;
    this.#at = START;
    this.#last = START;
    drag?.end(at);
  };
}

function sum(one: Position, other: Position): Position {
  return { x: one.x + other.x, y: one.y + other.y };
}
