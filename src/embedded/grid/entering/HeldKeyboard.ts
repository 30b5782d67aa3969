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
const WINDOWS = "dialog, [role=dialog], [role=alertdialog], [aria-modal=true]";
/** Messages and masks take the keyboard by themselves, and have no use for figures. All else keeps its keys. */
const TAKERS = `${WINDOWS}, [role=button], :is(button, [tabindex="-1"]):not([role], input, select)`;

/** Nothing else on the page has the keyboard, or only the grid around this part of it. */
export function hasFreeKeyboard(part: HTMLElement): boolean {
  const focused = findFocused();
  const isLost = focused === document.body || !isReachable(focused);
  return isLost || gridAround(part).contains(focused);
}

/**
 * Whoever enters figures in a grid goes on there, and ends that by a press or the keys elsewhere. Whatever
 * else takes the keyboard for a while, such as another window, a message or a mask, only interrupts.
 */
export class HeldKeyboard {
  readonly #scroller: HTMLElement;
  readonly #grid: HTMLElement;
  readonly #entering: Entering;
  readonly #cursor: GridCursor;
  /** The pointer goes elsewhere just now, and the keyboard with it. */
  #isPressed = false;
  /** Where else its user has pressed or written last: a window over the grid, or a part of the page. */
  #visited: Element | null | undefined = undefined;
  /** When the window came to the front last. */
  #returnedAt = Number.NEGATIVE_INFINITY;
  /** When a key was for the grid last, or something else took the keyboard. */
  #heldAt = Number.NEGATIVE_INFINITY;

  /** The cursor takes the keys that are for no field. */
  constructor(scroller: HTMLElement, entering: Entering, cursor: GridCursor) {
    this.#scroller = scroller;
    this.#grid = gridAround(scroller);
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
    this.#grid.addEventListener("focusout", this.#onFocusOut, listening);
    addEventListener("focus", this.#onFocus, { signal: end.signal });
    return () => end.abort();
  }

  get #field(): HTMLInputElement | undefined {
    return this.#grid.querySelector<HTMLInputElement>(".grid-cell-edit-numeric-input") ?? undefined;
  }

  get #isTaken(): boolean {
    return !this.#isWriting && findFocused().matches(TAKERS);
  }

  /**
   * Somebody can write where the keyboard is, be it in a part of the page that lets nobody look in. Some
   * browsers still say so of a field that has lost the keyboard: that one is ours.
   */
  get #isWriting(): boolean {
    const { anchorNode = null } = getSelection() ?? {};
    return document.queryCommandEnabled("insertText") && !this.#grid.contains(anchorNode);
  }

  get #isReturning(): boolean {
    return performance.now() - this.#returnedAt < RETURN_MS;
  }

  readonly #onFocus = ({ target }: Event): void => {
    if (target === window) this.#returnedAt = performance.now();
  };

  readonly #onMouseDown = (event: MouseEvent): void => {
    if (!this.#entering.isUnderWay) return;
    this.#visited = this.#findWindow(event.target);
    this.#isPressed = this.#isElsewhere(event);
    setTimeout(() => {
      this.#isPressed = false;
    });
    // Where the field has the keyboard, a press that leaves it there ends nothing.
    if (this.#isPressed && document.activeElement !== this.#field) this.#entering.leave();
  };

  /** Not so where a message is answered, somebody comes back from another window, or only scrolls. */
  #isElsewhere(event: MouseEvent): boolean {
    const { target } = event;
    const field = this.#field;
    if (!(target instanceof Element) || target === field) return false;
    const isAnswer = this.#isTaken && document.activeElement?.contains(target);
    if ((isAnswer || this.#isReturning) && !this.#grid.contains(target)) return false;
    if (target === this.#scroller && isOnScrollbar(event, target)) return false;
    return !this.#visited && !isOnCover(event, field ?? this.#scroller, this.#grid);
  }

  #findWindow(target: EventTarget | null): Element | undefined {
    const found = target instanceof Element ? target.closest(WINDOWS) : null;
    return found && !found.contains(this.#grid) ? found : undefined;
  }

  readonly #onFocusOut = ({ relatedTarget }: FocusEvent): void => {
    this.#heldAt = performance.now();
    // A double click may have begun the next figure already.
    if (this.#isPressed && relatedTarget !== this.#field) this.#entering.leave();
    else setTimeout(this.#endUnseen);
  };

  /** Nobody is told of a press in a frame, nor of a keyboard on the screen that its user has closed. */
  readonly #endUnseen = (): void => {
    if (document.activeElement?.matches("iframe:hover")) this.#entering.leave();
    const field = this.#field;
    const isClosed = document.hasFocus() && document.activeElement === document.body;
    const isOnScreen = matchMedia("(pointer: coarse)").matches && !this.#isReturning;
    if (field && isClosed && isOnScreen && findTop(field) === field) this.#entering.finish();
  };

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    this.#isPressed = false;
    if (!this.#entering.isUnderWay || isForWord(event) || !this.#isForGrid(event)) return;
    this.#heldAt = performance.now();
    const field = this.#field;
    const { activeElement } = document;
    // Such as the number of a page.
    const isOfOther = this.#grid.contains(activeElement) && activeElement !== this.#scroller;
    if (field) this.#pressInField(event, field);
    else if (isOfOther) this.#entering.leave();
    else this.#pressBetween(event);
  };

  #isForGrid(event: KeyboardEvent): boolean {
    const { activeElement } = document;
    const isFree = hasFreeKeyboard(this.#scroller);
    if (!isFree && !this.#isTaken) {
      // A chat may put its field away while it sends what was written.
      this.#visited = this.#findWindow(activeElement) ?? activeElement?.parentElement;
      return false;
    }
    if (this.#grid.contains(activeElement)) this.#visited = undefined;
    // Whoever has gone elsewhere means that, as long as it stays open.
    if (this.#visited?.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
      return false;
    if (isFree) return true;
    const isEnd = event.key === "Enter" || event.key === "Tab";
    if (isEnd) return performance.now() - this.#heldAt < SEEN_MS;
    return ["writes", "leads"].includes(meaningOf(event).between);
  }

  #pressInField(event: KeyboardEvent, field: HTMLInputElement): void {
    takeKeyboard(field);
    const { within } = meaningOf(event, this.#isAtNewEnd(field));
    if (within === "passes") return;
    event.stopPropagation();
    if (within === "writes" && hasKeys(field)) {
      writeDecimalSign(event);
      return;
    }
    event.preventDefault();
    if (within === "writes") this.#write(event.key, field);
    else if (within === "gives up") this.#entering.giveUp();
    else if (within !== "nothing") this.#entering.finish();
    // What can't be understood has not ended.
    if (this.#entering.entry) return;
    this.#scroller.focus();
    if (within === "leads") this.#pressBetween(event);
  }

  /** Behind what was just written in place of the figure before. */
  #isAtNewEnd({ selectionStart, value }: HTMLInputElement): boolean {
    return this.#entering.entry?.start.isNew === true && selectionStart === value.length;
  }

  /** For a field that gets no keys of its own, as a browser does it. */
  #write(key: string, field: HTMLInputElement): void {
    const start = field.selectionStart ?? 0;
    const end = field.selectionEnd ?? start;
    const before = start < end ? start : Math.max(0, start - 1);
    const after = start < end ? end : end + 1;
    if (key === "ArrowLeft") field.setSelectionRange(before, before);
    else if (key === "ArrowRight") field.setSelectionRange(after, after);
    else if (key === "Backspace") field.setRangeText("", before, end, "end");
    else if (key.length === 1) field.setRangeText(key, start, end, "end");
    this.#entering.type(field.value);
  }

  #pressBetween(event: KeyboardEvent): void {
    const { between } = meaningOf(event);
    if (between === "passes") return;
    if (between === "leaves") {
      this.#entering.leave();
      return;
    }
    // Behind the last cell there is nothing to open.
    const isAtCell = !this.#entering.isTypingInVain && !this.#cursor.isOutside;
    if (between === "opens" && isAtCell) this.#entering.leave();
    this.#takeKeys();
    if (event.key === "Tab") this.#tab(event);
    else this.#cursor.onKeyDown(event);
    event.stopPropagation();
  }

  /** Behind the last cell, it leads on to the page, but not in the middle of a list that is longer. */
  #tab(event: KeyboardEvent): void {
    const { isTypingInVain } = this.#entering;
    this.#entering.goOn();
    const hasMoved = this.#cursor.goOn(event.shiftKey ? -1 : 1);
    if (hasMoved || isTypingInVain) event.preventDefault();
    else this.#entering.leave();
  }

  /** Behind a mask, the grid can't have the keyboard, and keys lead on from the same cell. */
  #takeKeys(): void {
    this.#scroller.focus({ preventScroll: true });
    if (document.activeElement !== this.#scroller) {
      this.#scroller.dispatchEvent(new FocusEvent("focusin"));
    }
  }
}

/** After a click in a modal window, browsers give the keyboard back to a field, but not what writes there. */
function takeKeyboard(field: HTMLElement): void {
  if (!document.queryCommandEnabled("insertText")) field.blur();
  field.focus({ preventScroll: true });
}

/** Not so behind a mask. */
function hasKeys(field: Element): boolean {
  const isSeen = field.checkVisibility({ visibilityProperty: true });
  return document.activeElement === field && isSeen && isReachable(field);
}

/** Also inside custom elements, as far as these let anybody see. */
function findFocused(): Element {
  let focused = document.activeElement ?? document.body;
  while (focused.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}

function gridAround(part: HTMLElement): HTMLElement {
  return part.parentElement ?? part;
}
