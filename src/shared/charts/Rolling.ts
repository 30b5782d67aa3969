import { type Drag, isUpright, type Position } from "./gestures.ts";

/** What has stood still for so long has ended: nobody tells when the fingers leave. */
const STILL_MS = 150;
const START: Position = { x: 0, y: 0 };

/** Two fingers on a trackpad, or a wheel. They drag things as one finger does on the screen. */
export class Rolling {
  readonly #start: (by: Position) => Drag | undefined;
  #drag: Drag | undefined;
  #at = START;
  #last = START;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(start: (by: Position) => Drag | undefined) {
    this.#start = start;
  }

  /** Tells whether it has moved anything. */
  move(by: Position): boolean {
    // They may have gone far beyond the end, and what turns back does so at once.
    const turnsBack = by.x * this.#last.x + by.y * this.#last.y < 0;
    // Few begin quite straight: who goes on across the members means the page.
    const turnsAcross = isUpright(sum(this.#at, by)) !== isUpright(this.#at);
    if (turnsBack || turnsAcross) this.end();
    this.#drag ??= this.#start(by);
    if (!this.#drag) return false;
    this.#last = by;
    this.#at = sum(this.#at, by);
    this.#drag.move(this.#at);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.end, STILL_MS);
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
