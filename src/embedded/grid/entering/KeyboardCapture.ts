import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { isFocusable } from "../../../shared/ui/focus.ts";
import { isInputMethodKey, MIN_TIME_TO_NOTICE_MS } from "../../../shared/ui/input/keys.ts";
import {
  getTypedCharacter,
  replaceNumpadDecimal,
} from "../../controls/fields/replaceNumpadDecimal.ts";
import type { FigureEntry } from "./FigureEntry.ts";
import { keyEffectsOf } from "./figureKeys.ts";

/**
 * Selects elements of messages and masks, in which users never type figures. If one of them has the focus
 * while the user is entering figures, it has probably taken it from the grid.
 */
const MESSAGE_SELECTOR = `:is(dialog, [role=dialog], [role=alertdialog], [aria-modal=true], [role=button],
  :is(button, [tabindex="-1"]):not([role], select)):not(:read-write)`;

/**
 * What has the focus:
 * - `grid`: the cells, or the input field over one of them
 * - `nothing`: no element, or one behind a message or mask
 * - `message`: a message or mask, in which users don't type
 * - `other`: any other element, such as an input field, which needs the keys itself
 */
type FocusHolder = "grid" | "nothing" | "message" | "other";

/** Returns what has the focus. `part` is the scroller of the grid, or the input field over a cell. */
function findFocusHolder(part: HTMLElement): FocusHolder {
  const focused = findFocusedElement();
  if (focused.parentElement === part.parentElement) return "grid";
  if (focused === document.body || !isFocusable(focused)) return "nothing";
  // Some custom elements contain an input field that scripts can't find. So never treat them as messages.
  const isHidden = focused.localName.includes("-") && focused.hasAttribute("role");
  return !isHidden && focused.matches(MESSAGE_SELECTOR) ? "message" : "other";
}

/**
 * Returns the input field in which the user is typing a figure, if there is one. Call with the scroller of
 * the grid.
 */
export function findFigureField({ parentElement: grid }: Element): HTMLInputElement | null {
  return grid?.querySelector<HTMLInputElement>(".grid-cell-edit-numeric-input") ?? null;
}

/**
 * Whether the grid may take the focus. It may not if another element needs the keys, such as an input field
 * or a message.
 */
export function canGridTakeFocus(part: HTMLElement): boolean {
  const holder = findFocusHolder(part);
  return holder === "grid" || holder === "nothing";
}

/**
 * Decides which keys are for the grid. Users who type from paper don't see that a message, a mask or a script
 * has taken the focus. So while they enter figures, the grid gets their keys until they click outside of it.
 */
export class KeyboardCapture {
  readonly #scroller: HTMLElement;
  readonly #figureEntry: FigureEntry;
  readonly #cursor: GridCursor;
  /**
   * If the user is typing in a field outside of the grid: the parent of that field. The field itself may be
   * hidden for a moment, for example while a chat sends its text.
   */
  #otherInputArea: Element | null | undefined = undefined;
  /** The time when the grid last got a key, or when the focus last moved. */
  #lastActivityAt = Number.NEGATIVE_INFINITY;

  /** `cursor` handles the keys that don't belong to a figure. */
  constructor(scroller: HTMLElement, figureEntry: FigureEntry, cursor: GridCursor) {
    this.#scroller = scroller;
    this.#figureEntry = figureEntry;
    this.#cursor = cursor;
  }

  /** Handles keys until the returned function is called. */
  listen(): () => void {
    const end = new AbortController();
    const listening = { capture: true, signal: end.signal };
    document.addEventListener("keydown", this.#onKeyDown, listening);
    document.addEventListener("focusout", this.#noteActivity, listening);
    return () => end.abort();
  }

  readonly #noteActivity = (): void => {
    this.#lastActivityAt = performance.now();
  };

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (isInputMethodKey(event)) return;
    const holder = findFocusHolder(this.#scroller);
    this.#trackTypingElsewhere(holder);
    if (!this.#isKeyForGrid(event, holder)) {
      this.#figureEntry.clearUnsavedFigureMessages();
      return;
    }
    this.#noteActivity();
    const field = findFigureField(this.#scroller);
    (field ?? this.#scroller).focus({ preventScroll: true });
    const isCaretAtEnd = field?.selectionEnd === field?.value.length;
    const nextHandler = this.#figureEntry.handleKey(event, this.#cursor, isCaretAtEnd);
    if (!this.#figureEntry.draftCell) this.#scroller.focus({ preventScroll: true });
    if (nextHandler === "page") return;
    event.stopPropagation();
    if (nextHandler === "grid") this.#cursor.onKeyDown(event);
    else if (nextHandler === "field" && field) this.#typeInto(event, field);
    else event.preventDefault();
  };

  #trackTypingElsewhere(holder: FocusHolder): void {
    const isOver = !this.#otherInputArea?.checkVisibility({
      checkOpacity: true,
      checkVisibilityCSS: true,
    });
    if (holder === "grid" || isOver) this.#otherInputArea = undefined;
    if (holder === "other") this.#otherInputArea ??= document.activeElement?.parentElement;
  }

  #isKeyForGrid(event: KeyboardEvent, holder: FocusHolder): boolean {
    if (!this.#figureEntry.isActive) return findFocusedElement() === this.#scroller;
    if (holder === "other" || this.#otherInputArea) return false;
    if (holder !== "message") return true;
    // Enter and Tab would close the message. If the user has had no time to see it, the key is meant for the
    // grid.
    const isClosingKey = event.key === "Enter" || event.key === "Tab";
    if (isClosingKey) return performance.now() - this.#lastActivityAt < MIN_TIME_TO_NOTICE_MS;
    const { between } = keyEffectsOf(event);
    return between === "writes" || between === "leads";
  }

  /**
   * Applies a key to the field. Needed if the browser doesn't do this, for example because a message has the
   * focus.
   */
  #typeInto(event: KeyboardEvent, field: HTMLInputElement): void {
    if (receivesKeys(field)) {
      replaceNumpadDecimal(event);
      return;
    }
    event.preventDefault();
    const key = getTypedCharacter(event);
    const end = field.selectionEnd ?? 0;
    const start = field.selectionStart ?? end;
    const before = start < end ? start : Math.max(0, start - 1);
    const after = start < end ? end : end + 1;
    if (key === "ArrowLeft") field.setSelectionRange(before, before);
    else if (key === "ArrowRight") field.setSelectionRange(after, after);
    else if (key === "Backspace") field.setRangeText("", before, end, "end");
    else if (key.length === 1) field.setRangeText(key, start, end, "end");
    this.#figureEntry.changeText(field.value);
  }
}

/**
 * Whether the browser itself writes typed keys into the field. It doesn't if the field is hidden or behind a
 * mask.
 */
function receivesKeys(field: Element): boolean {
  const isSeen = field.checkVisibility({ checkVisibilityCSS: true });
  return document.activeElement === field && isSeen && isFocusable(field);
}

/**
 * Returns the element that has the focus. If a custom element has an open shadow root, returns the element
 * within it.
 */
function findFocusedElement(): Element {
  let focused = document.activeElement ?? document.body;
  while (focused.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}
