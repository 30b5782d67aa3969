import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { isReachable } from "../../../shared/ui/focus.ts";
import { isForWord } from "../../../shared/ui/input/keys.ts";
import { writeDecimalSign } from "../../controls/fields/writeDecimalSign.ts";
import { findTop, isOnCover, isOnScrollbar } from "./covers.ts";
import type { Entering } from "./Entering.ts";
import { isFigureKey } from "./numericEdit.ts";

/** The press that brings a window back to the front comes so soon after it. */
const RETURN_MS = 300;
/** Whoever ends a figure sooner has not seen yet what has taken the keyboard. */
const SEEN_MS = 600;
const WINDOWS = "dialog, [role=dialog], [role=alertdialog], [aria-modal=true]";
/** Messages and masks take the keyboard by themselves, and have no use for figures. All else keeps its keys. */
const TAKERS = `${WINDOWS}, [role=button], :is(button, [tabindex="-1"]):not([role], input, select)`;
/** They put a figure right, or lead from one to the next. */
const OTHER_KEYS = /^(Arrow\w+|Backspace)$/;
const UP_OR_DOWN = /^Arrow(Up|Down)$/;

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
    if (field) this.#pressInField(event, field);
    // Another key is to follow, such as Tab or, on some keyboards, a digit.
    else if (event.key === "Shift") event.stopPropagation();
    else if (isShortcut(event) || isLetter(event)) this.#entering.leave();
    else if (event.key === "Tab" && this.#entering.isTabbing) {
      event.preventDefault();
      event.stopPropagation();
      this.#leadOn(event);
    } else if (!this.#grid.contains(document.activeElement)) this.#pressBetween(event);
    // It may open something, or lead on to the page.
    else if (!isOfFigures(event) && !this.#entering.isEndedBy(event.key)) this.#entering.leave();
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
    return isOfFigures(event) || (isEnd && performance.now() - this.#heldAt < SEEN_MS);
  }

  #pressInField(event: KeyboardEvent, field: HTMLInputElement): void {
    const { key } = event;
    takeKeyboard(field);
    if (!isShortcut(event)) event.stopPropagation();
    if (key === "Escape") this.#entering.giveUp();
    else if (key === "Enter" || key === "Tab") this.#entering.finish();
    else if (isShortcut(event)) return;
    // A single line has no use for them. They would only lead the next figure into this one.
    else if (UP_OR_DOWN.test(key) || this.#isPastEnd(event, field)) this.#entering.finish();
    else if (!isLetter(event)) {
      if (hasKeys(field)) {
        writeDecimalSign(event);
        return;
      }
      this.#write(key);
    }
    event.preventDefault();
    if (!this.#entering.entry) this.#leadOn(event);
  }

  /** From the cell of a figure that has ended. */
  #leadOn(event: KeyboardEvent): void {
    this.#scroller.focus();
    if (event.key === "Tab") this.#entering.leadOn(this.#cursor.goOn(event.shiftKey ? -1 : 1));
    else if (event.key.startsWith("Arrow")) this.#pressBetween(event);
  }

  /** Whoever has just written a figure goes on to the right, as in a spreadsheet. F2 is for putting it right. */
  #isPastEnd(
    { key, shiftKey }: KeyboardEvent,
    { selectionStart, value }: HTMLInputElement,
  ): boolean {
    const isNew = this.#entering.entry?.start.isNew;
    return key === "ArrowRight" && !shiftKey && Boolean(isNew) && selectionStart === value.length;
  }

  /** For a field that gets no keys of its own. */
  #write(key: string): void {
    const { text, type } = this.#entering;
    if (key === "Backspace") type(text.slice(0, -1));
    else if (key.length === 1) type(text + key);
  }

  #pressBetween(event: KeyboardEvent): void {
    this.#scroller.focus({ preventScroll: true });
    // Behind a mask it can't have the keyboard, and keys lead on from the same cell.
    const isFocused = document.activeElement === this.#scroller;
    if (!isFocused) this.#scroller.dispatchEvent(new FocusEvent("focusin"));
    event.stopPropagation();
    this.#cursor.onKeyDown(event);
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

function isOfFigures(event: KeyboardEvent): boolean {
  const { key } = event;
  return (isFigureKey(key) || OTHER_KEYS.test(key)) && !isShortcut(event);
}

/** No figure is written with them. */
function isLetter({ key }: KeyboardEvent): boolean {
  return /^\p{L}$/u.test(key);
}

/** Of the page or the browser. */
function isShortcut({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return ctrlKey || metaKey || altKey || /^F\d/.test(key);
}

function gridAround(part: HTMLElement): HTMLElement {
  return part.parentElement ?? part;
}
