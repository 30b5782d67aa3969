import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { isOnScreenKeyboardOpen } from "../../../shared/ui/floating/visibleArea.ts";
import { COLUMN_EDGE_SELECTOR } from "../drawing/HeaderGestures.ts";
import {
  findElementBelowMask,
  findElementOnTopOf,
  isClickOnCover,
  isOnScrollbar,
} from "./coveringElements.ts";
import type { FigureEntry } from "./FigureEntry.ts";
import { canGridTakeFocus, findFigureField } from "./KeyboardCapture.ts";

/**
 * A click can bring the browser window to the front. Its `mousedown` then follows the window's `focus` event
 * within this time.
 */
const WINDOW_RETURN_MS = 300;

/**
 * Saves the figure that the user is typing, and ends the entry of figures, when the user clicks elsewhere.
 */
export class OutsideClicks {
  readonly #scroller: HTMLElement;
  readonly #figureEntry: FigureEntry;
  readonly #cursor: GridCursor;
  /** The time when the browser window last came to the front. */
  #windowFocusedAt = Number.NEGATIVE_INFINITY;

  constructor(scroller: HTMLElement, figureEntry: FigureEntry, cursor: GridCursor) {
    this.#scroller = scroller;
    this.#figureEntry = figureEntry;
    this.#cursor = cursor;
  }

  /** Handles clicks until the returned function is called. */
  listen(): () => void {
    const end = new AbortController();
    const listening = { capture: true, signal: end.signal };
    // Listen on the window, because host pages may stop events before they reach the document.
    addEventListener("mousedown", this.#onMouseDown, listening);
    document.addEventListener("focusout", this.#onFocusOut, listening);
    addEventListener("focus", this.#onFocus, { signal: end.signal });
    return () => end.abort();
  }

  get #wasWindowJustFocused(): boolean {
    return performance.now() - this.#windowFocusedAt < WINDOW_RETURN_MS;
  }

  readonly #onFocus = ({ target }: Event): void => {
    if (target === window) this.#windowFocusedAt = performance.now();
  };

  readonly #onMouseDown = (event: MouseEvent): void => {
    this.#figureEntry.clearUnsavedFigureMessages();
    const maskedElement = this.#figureEntry.canEnterFigures
      ? findElementBelowMask(event, this.#scroller)
      : undefined;
    const isCursorMoved =
      maskedElement !== undefined && this.#cursor.moveToCellContaining(maskedElement);
    if (this.#figureEntry.mustKeepRowOrder && (isCursorMoved || this.#shouldEndFigure(event))) {
      if (isCursorMoved || this.#isClickOnRow(event)) this.#figureEntry.endFigureKeepingRowOrder();
      else this.#figureEntry.endEntry();
    }
    if (!isCursorMoved) return;
    // After a click on a member, the host page covers the grid with a mask for a while. A click on this mask
    // is meant for the cell below it.
    event.preventDefault();
    this.#scroller.focus({ preventScroll: true });
  };

  #isClickOnRow({ target }: MouseEvent): boolean {
    const rows = this.#scroller.querySelector(".widgetgrid-rows");
    return target instanceof Node && rows?.contains(target) === true;
  }

  /**
   * Whether a click ends the current figure. It doesn't if it only closes a message, brings the window to the
   * front, scrolls the grid, or resizes a column.
   */
  #shouldEndFigure(event: MouseEvent): boolean {
    const { target } = event;
    const scroller = this.#scroller;
    const grid = scroller.parentElement ?? scroller;
    const field = findFigureField(scroller);
    if (!(target instanceof Element) || target === field) return false;
    if (target === scroller) return !isOnScrollbar(event, target);
    if (grid.contains(target)) return !target.matches(COLUMN_EDGE_SELECTOR);
    const isAnswer = !canGridTakeFocus(scroller) && document.activeElement?.contains(target);
    return (
      !isAnswer && !this.#wasWindowJustFocused && !isClickOnCover(event, field ?? scroller, grid)
    );
  }

  /**
   * When the user clicks into a frame, or closes the on-screen keyboard, there is no `mousedown`. But the
   * input field loses the focus.
   */
  readonly #onFocusOut = ({ target }: FocusEvent): void => {
    const field = findFigureField(this.#scroller);
    const isOfField = field !== null && target === field && findElementOnTopOf(field) === field;
    // Check now whether the on-screen keyboard is open. While it closes, it is still visible for a moment.
    const isOnScreen = isOfField && isOnScreenKeyboardOpen();
    setTimeout(() => {
      if (document.activeElement?.matches("iframe:hover")) this.#figureEntry.endEntry();
      const isClosed = document.hasFocus() && document.activeElement === document.body;
      if (isOnScreen && isClosed && !this.#wasWindowJustFocused) this.#figureEntry.finishFigure();
    });
  };
}
