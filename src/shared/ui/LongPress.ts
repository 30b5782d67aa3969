const LONG_PRESS_MS = 350;
/** The last part of the wait. By then, a page that was busy has heard that the finger has left. */
const HEARING_MS = 100;
/** A finger that moves further wants to scroll. */
const TOLERANCE_PX = 10;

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
  readonly isPrimary: boolean;
  readonly timeStamp: number;
}

/** Notices a finger that stays on a thing. The release then is no tap, whatever lies beneath it. */
export class LongPress {
  #press: Press | undefined;

  /** Begins to wait. The action tells whether it was one, so that the release counts for nothing. */
  start({ clientX, clientY, isPrimary, timeStamp }: PointerEventLike, act: () => boolean): void {
    this.cancel();
    if (!isPrimary) return;
    const hold = () => {
      this.cancel();
      if (act()) ignoreRelease();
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
    this.cancel();
  };

  readonly move = ({ clientX, clientY }: PointerEventLike): void => {
    const { x, y } = this.#press ?? { x: clientX, y: clientY };
    if (Math.hypot(clientX - x, clientY - y) > TOLERANCE_PX) this.cancel();
  };

  readonly cancel = (): void => {
    clearTimeout(this.#press?.timer);
    this.#press = undefined;
  };
}

/** Keeps the click away that the browser may make of the release. The next touch counts again. */
function ignoreRelease(): void {
  const ended = new AbortController();
  const options = { capture: true, signal: ended.signal };
  const end = () => ended.abort();
  addEventListener(
    "click",
    (event) => {
      event.stopPropagation();
      event.preventDefault();
      end();
    },
    options,
  );
  addEventListener("pointerdown", end, options);
  addEventListener("keydown", end, options);
}
