import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { isReachable } from "../../../shared/ui/focus.ts";
import { isForWord } from "../../../shared/ui/input/keys.ts";
import { writeDecimalSign } from "../../controls/fields/writeDecimalSign.ts";
import { findTop, isOnCover, isOnScrollbar } from "./covers.ts";
import type { Entering } from "./Entering.ts";
import { meaningOf } from "./figureKeys.ts";

/** The press that brings a window back to the front comes so soon after it. */
const RETURN_MS = 300;
/** Whoever ends a figure sooner has not seen yet what has taken the keyboard. */
const SEEN_MS = 600;
/** Messages and masks take the keyboard by themselves, and have no use for figures. All else keeps its keys. */
const TAKERS = `:is(dialog, [role=dialog], [role=alertdialog], [aria-modal=true], [role=button],
  :is(button, [tabindex="-1"]):not([role], select)):not(:read-write)`;

/** Nothing has the keyboard, or only the cells of a grid or the field over them, of which this is one. */
export function hasFreeKeyboard(part: HTMLElement): boolean {
  const focused = findFocused();
  const isLost = focused === document.body || !isReachable(focused);
  return isLost || focused.parentElement === part.parentElement;
}

/**
 * Gives the keys of whoever enters figures to the grid, whatever has taken the keyboard meanwhile, until he or
 * she presses elsewhere. It knows nothing of figures.
 */
export class HeldKeyboard {
  readonly #scroller: HTMLElement;
  readonly #grid: HTMLElement;
  readonly #entering: Entering;
  readonly #cursor: GridCursor;
  /** Where else its user has written last. A chat may put its field away while it sends that. */
  #written: Element | null | undefined = undefined;
  /** When the window came to the front last. */
  #returnedAt = Number.NEGATIVE_INFINITY;
  /** When a key was for the grid last, or something else took the keyboard. */
  #heldAt = Number.NEGATIVE_INFINITY;

  /** The cursor takes the keys that are for no figure. */
  constructor(scroller: HTMLElement, entering: Entering, cursor: GridCursor) {
    this.#scroller = scroller;
    this.#grid = scroller.parentElement ?? scroller;
    this.#entering = entering;
    this.#cursor = cursor;
  }

  /** Until the returned function is called. */
  hold(): () => void {
    const end = new AbortController();
    const listening = { capture: true, signal: end.signal };
    // A page may let nothing through to its parts.
    addEventListener("mousedown", this.#onMouseDown, listening);
    document.addEventListener("keydown", this.#onKeyDown, listening);
    document.addEventListener("focusout", this.#onFocusOut, listening);
    addEventListener("focus", this.#onFocus, { signal: end.signal });
    return () => end.abort();
  }

  get #field(): HTMLInputElement | null {
    return this.#grid.querySelector<HTMLInputElement>(".grid-cell-edit-numeric-input");
  }

  get #isReturning(): boolean {
    return performance.now() - this.#returnedAt < RETURN_MS;
  }

  readonly #onFocus = ({ target }: Event): void => {
    if (target === window) this.#returnedAt = performance.now();
  };

  readonly #onMouseDown = (event: MouseEvent): void => {
    if (this.#entering.isUnderWay && this.#isElsewhere(event)) this.#entering.leave();
  };

  /** Not so where a message is answered, somebody comes back from another window, or only scrolls. */
  #isElsewhere(event: MouseEvent): boolean {
    const { target } = event;
    const field = this.#field;
    if (!(target instanceof Element) || target === field) return false;
    if (this.#grid.contains(target)) {
      return target !== this.#scroller || !isOnScrollbar(event, target);
    }
    const isAnswer = !hasFreeKeyboard(this.#scroller) && document.activeElement?.contains(target);
    return (
      !isAnswer && !this.#isReturning && !isOnCover(event, field ?? this.#scroller, this.#grid)
    );
  }

  /** Nobody is told of a press in a frame, nor of a keyboard on the screen that its user has closed. */
  readonly #onFocusOut = ({ target }: FocusEvent): void => {
    this.#heldAt = performance.now();
    const field = this.#field;
    const isOfField = field !== null && target === field && findTop(field) === field;
    // Whoever began the figure with a key has a keyboard of another kind.
    const isBegunByKey = this.#entering.draft?.isNew === true;
    const isOnScreen = isOfField && !isBegunByKey && matchMedia("(pointer: coarse)").matches;
    setTimeout(() => {
      if (document.activeElement?.matches("iframe:hover")) this.#entering.leave();
      const isClosed = document.hasFocus() && document.activeElement === document.body;
      if (isOnScreen && isClosed && !this.#isReturning) this.#entering.finish();
    });
  };

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (isForWord(event) || !this.#isForGrid(event)) return;
    this.#heldAt = performance.now();
    const field = this.#field;
    (field ?? this.#scroller).focus({ preventScroll: true });
    const isFor = this.#entering.press(
      event,
      this.#cursor,
      field?.selectionEnd === field?.value.length,
    );
    if (!this.#entering.draft?.cell) this.#scroller.focus({ preventScroll: true });
    if (isFor === "page") return;
    event.stopPropagation();
    if (isFor === "grid") this.#cursor.onKeyDown(event);
    else if (isFor === "field" && field) this.#write(event, field);
    else event.preventDefault();
  };

  #isForGrid(event: KeyboardEvent): boolean {
    const focused = findFocused();
    if (!this.#entering.isUnderWay) return focused === this.#scroller;
    if (focused.parentElement === this.#grid) this.#written = undefined;
    if (this.#written?.checkVisibility({ checkOpacity: true, checkVisibilityCSS: true }))
      return false;
    if (hasFreeKeyboard(this.#scroller)) return true;
    // Some custom elements let nobody look in, and have a field there.
    const isHidden = focused.localName.includes("-") && focused.hasAttribute("role");
    if (isHidden || !focused.matches(TAKERS)) {
      this.#written = document.activeElement?.parentElement;
      return false;
    }
    const isEnd = event.key === "Enter" || event.key === "Tab";
    if (isEnd) return performance.now() - this.#heldAt < SEEN_MS;
    return ["writes", "leads"].includes(meaningOf(event).between);
  }

  /** The browser does that, but not for a field that can't have the keyboard, as behind a message. */
  #write(event: KeyboardEvent, field: HTMLInputElement): void {
    if (hasKeys(field)) {
      writeDecimalSign(event);
      return;
    }
    event.preventDefault();
    const { key } = event;
    const end = field.selectionEnd ?? 0;
    const start = field.selectionStart ?? end;
    const before = start < end ? start : Math.max(0, start - 1);
    const after = start < end ? end : end + 1;
    if (key === "ArrowLeft") field.setSelectionRange(before, before);
    else if (key === "ArrowRight") field.setSelectionRange(after, after);
    else if (key === "Backspace") field.setRangeText("", before, end, "end");
    else if (key.length === 1) field.setRangeText(key, start, end, "end");
    this.#entering.write(field.value);
  }
}

/** Not so behind a mask. */
function hasKeys(field: Element): boolean {
  const isSeen = field.checkVisibility({ checkVisibilityCSS: true });
  return document.activeElement === field && isSeen && isReachable(field);
}

/** Also inside custom elements, as far as these let anybody see. */
function findFocused(): Element {
  let focused = document.activeElement ?? document.body;
  while (focused.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}
