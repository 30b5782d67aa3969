import { TREMBLE_PX } from "../../core/tremble.ts";
import { ignoreRelease } from "./taps.ts";

export const LONG_PRESS_MS = 350;
/**
 * The last part of the wait. If the page was busy, it learns during this time whether the finger has already
 * left.
 */
const HEARING_MS = 100;
/** A list is still scrolling if there were two scroll events within this time. */
const ROLLING_MS = 150;

/**
 * The times of the last two scroll events. A finger that touches the screen at that time stops the list, and
 * may stay there while the user reads.
 */
let steps = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY] as const;
const noteStep = ({ timeStamp }: Event) => {
  steps = [steps[1], timeStamp];
};
// In tests without a page, there is no `addEventListener`.
globalThis.addEventListener?.("scroll", noteStep, { capture: true, passive: true });

interface Press {
  readonly x: number;
  readonly y: number;
  readonly since: number;
  timer: ReturnType<typeof setTimeout>;
  readonly hold: () => void;
}

interface PointerEventLike {
  readonly clientX: number;
  readonly clientY: number;
  readonly button: number;
  readonly isPrimary: boolean;
  readonly timeStamp: number;
  readonly pointerType?: string;
}

/** Whether a finger has only touched the screen to stop a scrolling list. */
export function isStop({ pointerType, timeStamp }: PointerEventLike): boolean {
  return pointerType !== "mouse" && timeStamp - steps[0] < ROLLING_MS;
}

/** Detects a finger that stays on an element. When the finger is lifted, this is not a tap. */
export class LongPress {
  #press: Press | undefined;
  /** Whether the finger is still there, but its long press was already handled. */
  #isSettled = false;

  /** Starts to wait for a long press. If `act` returns true, the release of the finger has no effect. */
  start(event: PointerEventLike, act: () => boolean): void {
    const { button, clientX, clientY, isPrimary, timeStamp } = event;
    this.drop();
    if (!isPrimary || button !== 0) return;
    const hold = () => {
      this.cancel();
      const hasStopped = isStop(event);
      this.#isSettled = hasStopped || act();
      if (this.#isSettled && !hasStopped) ignoreRelease();
    };
    const timer = setTimeout(() => {
      press.timer = setTimeout(hold, HEARING_MS);
    }, LONG_PRESS_MS - HEARING_MS);
    const press: Press = { x: clientX, y: clientY, since: timeStamp, timer, hold };
    this.#press = press;
  }

  /** If the page is busy, the finger may be lifted before the timer runs. */
  readonly end = ({ timeStamp }: PointerEventLike): void => {
    if (this.#press && timeStamp - this.#press.since >= LONG_PRESS_MS) this.#press.hold();
    this.drop();
  };

  /**
   * Call for `contextmenu` events. They come from the right mouse button and the menu key, and from screen
   * readers and switches, which have no long press.
   */
  askMenu(event: Pick<MouseEvent, "preventDefault">, act: () => boolean): void {
    this.cancel();
    // During a long press, the system may fire this event, too.
    if (this.#isSettled || act()) event.preventDefault();
  }

  readonly move = ({ clientX, clientY }: PointerEventLike): void => {
    const { x, y } = this.#press ?? { x: clientX, y: clientY };
    // The user wants to scroll.
    if (Math.hypot(clientX - x, clientY - y) > TREMBLE_PX) this.cancel();
  };

  readonly cancel = (): void => {
    clearTimeout(this.#press?.timer);
    this.#press = undefined;
  };

  /** Call when the finger has left the screen, or scrolls the page. */
  readonly drop = (): void => {
    this.cancel();
    this.#isSettled = false;
  };
}
