import { TAP_TOLERANCE_PX } from "../../core/tapTolerance.ts";
import { ignoreClickOnRelease } from "./taps.ts";

export const LONG_PRESS_MS = 350;
/**
 * The last part of the wait for a long press. During this time, a busy page receives the event of a finger
 * that was lifted earlier.
 */
const BUSY_PAGE_DELAY_MS = 100;
/** A list is still scrolling if there were two scroll events within this time. */
const STILL_SCROLLING_MS = 150;

/**
 * The times of the last two scroll events. A finger that touches a scrolling list stops it, and may stay
 * there while the user reads. This is no long press.
 */
let lastScrolls = [Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY] as const;
const recordScroll = ({ timeStamp }: Event) => {
  lastScrolls = [lastScrolls[1], timeStamp];
};
// In tests without a page, there is no `addEventListener`.
globalThis.addEventListener?.("scroll", recordScroll, { capture: true, passive: true });

interface Press {
  readonly x: number;
  readonly y: number;
  readonly startTime: number;
  timer: ReturnType<typeof setTimeout>;
  readonly endWait: () => void;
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
export function isTouchStoppingScroll({ pointerType, timeStamp }: PointerEventLike): boolean {
  return pointerType !== "mouse" && timeStamp - lastScrolls[0] < STILL_SCROLLING_MS;
}

/** Detects a long press on an element. When the finger is then lifted, this is not a tap. */
export class LongPress {
  #press: Press | undefined;
  /** Whether the finger is still there, but its long press was already handled. */
  #isHandled = false;

  /** Starts to wait for a long press. If `onLongPress` returns true, lifting the finger is not a tap. */
  startWaiting(event: PointerEventLike, onLongPress: () => boolean): void {
    const { button, clientX, clientY, isPrimary, timeStamp } = event;
    this.reset();
    if (!isPrimary || button !== 0) return;
    const endWait = () => {
      this.stopWaiting();
      const hasStopped = isTouchStoppingScroll(event);
      this.#isHandled = hasStopped || onLongPress();
      if (this.#isHandled && !hasStopped) ignoreClickOnRelease();
    };
    const timer = setTimeout(() => {
      press.timer = setTimeout(endWait, BUSY_PAGE_DELAY_MS);
    }, LONG_PRESS_MS - BUSY_PAGE_DELAY_MS);
    const press: Press = { x: clientX, y: clientY, startTime: timeStamp, timer, endWait };
    this.#press = press;
  }

  /** Also detects a long press if the page was too busy to run the timer in time. */
  readonly handlePointerUp = ({ timeStamp }: PointerEventLike): void => {
    if (this.#press && timeStamp - this.#press.startTime >= LONG_PRESS_MS) this.#press.endWait();
    this.reset();
  };

  /**
   * Call for `contextmenu` events. They come from the right mouse button and the menu key, and from screen
   * readers and switches, which have no long press.
   */
  handleContextMenu(event: Pick<MouseEvent, "preventDefault">, onLongPress: () => boolean): void {
    this.stopWaiting();
    // Some systems also fire this event during a long press, which was then already handled.
    if (this.#isHandled || onLongPress()) event.preventDefault();
  }

  readonly handlePointerMove = ({ clientX, clientY }: PointerEventLike): void => {
    const { x, y } = this.#press ?? { x: clientX, y: clientY };
    // The finger has moved, so the user wants to scroll.
    if (Math.hypot(clientX - x, clientY - y) > TAP_TOLERANCE_PX) this.stopWaiting();
  };

  readonly stopWaiting = (): void => {
    clearTimeout(this.#press?.timer);
    this.#press = undefined;
  };

  /** Call when the finger has left the screen, or scrolls the page. */
  readonly reset = (): void => {
    this.stopWaiting();
    this.#isHandled = false;
  };
}
