import { TREMBLE_PX } from "../../core/tremble.ts";
import { ignoreRelease } from "./taps.ts";

export const LONG_PRESS_MS = 350;
/** The last part of the wait. By then, a page that was busy has heard that the finger has left. */
const HEARING_MS = 100;
/** What rolls goes on within this time. */
const ROLLING_MS = 150;

/** The last two steps of scrolling. A finger that comes down just then stops it, and stays there to read. */
let steps = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY] as const;
const noteStep = ({ timeStamp }: Event) => {
  steps = [steps[1], timeStamp];
};
// State is also tested without a page.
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

/** Whether a finger has come down only to stop what rolled, and to read there. */
export function isStop({ pointerType, timeStamp }: PointerEventLike): boolean {
  return pointerType !== "mouse" && timeStamp - steps[0] < ROLLING_MS;
}

/** Notices a finger that stays on a thing. The release then is no tap, whatever lies beneath it. */
export class LongPress {
  #press: Press | undefined;
  /** The finger still lies there, and what its stay means was settled. */
  #isSettled = false;

  /** Begins to wait. The action tells whether it was one, so that the release counts for nothing. */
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

  /** While the page is busy, the end of a long press can come before its timer. */
  readonly end = ({ timeStamp }: PointerEventLike): void => {
    if (this.#press && timeStamp - this.#press.since >= LONG_PRESS_MS) this.#press.hold();
    this.drop();
  };

  /**
   * The same without a finger that stays: for the key and the mouse button for menus, and for what
   * screen readers and switches offer in place of a long press.
   */
  askMenu(event: Pick<MouseEvent, "preventDefault">, act: () => boolean): void {
    this.cancel();
    // During a long press the system asks, too.
    if (this.#isSettled || act()) event.preventDefault();
  }

  readonly move = ({ clientX, clientY }: PointerEventLike): void => {
    const { x, y } = this.#press ?? { x: clientX, y: clientY };
    // It wants to scroll.
    if (Math.hypot(clientX - x, clientY - y) > TREMBLE_PX) this.cancel();
  };

  readonly cancel = (): void => {
    clearTimeout(this.#press?.timer);
    this.#press = undefined;
  };

  /** The finger has left, or moves the page. */
  readonly drop = (): void => {
    this.cancel();
    this.#isSettled = false;
  };
}
