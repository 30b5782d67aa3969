import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { hasKeyboardOnScreen } from "../../../shared/ui/floating/seenPart.ts";
import { COLUMN_EDGE } from "../drawing/HeaderPointer.ts";
import { findMasked, findTop, isOnCover, isOnScrollbar } from "./covers.ts";
import type { Entering } from "./Entering.ts";
import { findField, isKeyboardFree } from "./HeldKeyboard.ts";

/** The press that brings a window back to the front comes so soon after it. */
const RETURN_MS = 300;

/** Notices when whoever enters figures has pressed elsewhere, and so does something else now. */
export class PressesElsewhere {
  readonly #scroller: HTMLElement;
  readonly #entering: Entering;
  readonly #cursor: GridCursor;
  /** When the window came to the front last. */
  #returnedAt = Number.NEGATIVE_INFINITY;

  constructor(scroller: HTMLElement, entering: Entering, cursor: GridCursor) {
    this.#scroller = scroller;
    this.#entering = entering;
    this.#cursor = cursor;
  }

  /** Until the returned function is called. */
  follow(): () => void {
    const end = new AbortController();
    const listening = { capture: true, signal: end.signal };
    // A page may let nothing through to its parts.
    addEventListener("mousedown", this.#onMouseDown, listening);
    document.addEventListener("focusout", this.#onFocusOut, listening);
    addEventListener("focus", this.#onFocus, { signal: end.signal });
    return () => end.abort();
  }

  get #isReturning(): boolean {
    return performance.now() - this.#returnedAt < RETURN_MS;
  }

  readonly #onFocus = ({ target }: Event): void => {
    if (target === window) this.#returnedAt = performance.now();
  };

  readonly #onMouseDown = (event: MouseEvent): void => {
    this.#entering.noteLook();
    const masked = this.#entering.isPossible ? findMasked(event, this.#scroller) : undefined;
    const isLed = masked !== undefined && this.#cursor.leadToCell(masked);
    if (this.#entering.isHolding && (isLed || this.#isElsewhere(event))) {
      if (isLed || this.#isOnRow(event)) this.#entering.goOn();
      else this.#entering.leave();
    }
    if (!isLed) return;
    // Each click on a member has the page load for a while, and the next one is meant all the same.
    event.preventDefault();
    this.#scroller.focus({ preventScroll: true });
  };

  #isOnRow({ target }: MouseEvent): boolean {
    const rows = this.#scroller.querySelector(".widgetgrid-rows");
    return target instanceof Node && rows?.contains(target) === true;
  }

  /** Not so where a message is answered, somebody comes back from another window, or only sees more. */
  #isElsewhere(event: MouseEvent): boolean {
    const { target } = event;
    const scroller = this.#scroller;
    const grid = scroller.parentElement ?? scroller;
    const field = findField(scroller);
    if (!(target instanceof Element) || target === field) return false;
    if (target === scroller) return !isOnScrollbar(event, target);
    if (grid.contains(target)) return !target.matches(COLUMN_EDGE);
    const isAnswer = !isKeyboardFree(scroller) && document.activeElement?.contains(target);
    return !isAnswer && !this.#isReturning && !isOnCover(event, field ?? scroller, grid);
  }

  /** Nobody is told of a press in a frame, nor of one that closes the keyboard on the screen. */
  readonly #onFocusOut = ({ target }: FocusEvent): void => {
    const field = findField(this.#scroller);
    const isOfField = field !== null && target === field && findTop(field) === field;
    // It takes a while to go.
    const isOnScreen = isOfField && hasKeyboardOnScreen();
    setTimeout(() => {
      if (document.activeElement?.matches("iframe:hover")) this.#entering.leave();
      const isClosed = document.hasFocus() && document.activeElement === document.body;
      if (isOnScreen && isClosed && !this.#isReturning) this.#entering.finish();
    });
  };
}
