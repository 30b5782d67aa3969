import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { isReachable } from "../../../shared/ui/focus.ts";
import { isForWord, LOOK_UP_MS } from "../../../shared/ui/input/keys.ts";
import { readSign, writeDecimalSign } from "../../controls/fields/writeDecimalSign.ts";
import type { Entering } from "./Entering.ts";
import { meaningOf } from "./figureKeys.ts";

/** Messages and masks take the focus without the user's doing. Users don't type figures in them. */
const MESSAGES = `:is(dialog, [role=dialog], [role=alertdialog], [aria-modal=true], [role=button],
  :is(button, [tabindex="-1"]):not([role], select)):not(:read-write)`;

/**
 * What has the focus:
 * - `grid`: the cells, or the field over one of them
 * - `nothing`: no element, or one behind a message or mask
 * - `message`: a message or mask, in which users don't type
 * - `other`: anything else, which needs its keys itself
 */
type Holder = "grid" | "nothing" | "message" | "other";

/** `part` is the scroller of the grid, or the field over a cell. */
function findHolder(part: HTMLElement): Holder {
  const focused = findFocused();
  if (focused.parentElement === part.parentElement) return "grid";
  if (focused === document.body || !isReachable(focused)) return "nothing";
  // A custom element may contain a field that scripts can't find.
  const isHidden = focused.localName.includes("-") && focused.hasAttribute("role");
  return !isHidden && focused.matches(MESSAGES) ? "message" : "other";
}

/**
 * Returns the field in which the user is typing a figure, if there is one. Call with the scroller of the
 * grid.
 */
export function findField({ parentElement: grid }: Element): HTMLInputElement | null {
  return grid?.querySelector<HTMLInputElement>(".grid-cell-edit-numeric-input") ?? null;
}

/** Whether the grid can take the focus, because no element outside of it needs the focus. */
export function isKeyboardFree(part: HTMLElement): boolean {
  const holder = findHolder(part);
  return holder === "grid" || holder === "nothing";
}

/**
 * Decides which keys are for the grid. Users who type from paper don't see that a message, a mask or a script
 * has taken the focus. So while they enter figures, the grid gets their keys until they click elsewhere.
 */
export class HeldKeyboard {
  readonly #scroller: HTMLElement;
  readonly #entering: Entering;
  readonly #cursor: GridCursor;
  /**
   * The element around a field in which the user is typing elsewhere. The field itself may be hidden for a
   * moment, for example while a chat sends its text.
   */
  #elsewhere: Element | null | undefined = undefined;
  /** The time when the grid last got a key, or when the focus last moved. */
  #heldAt = Number.NEGATIVE_INFINITY;

  /** The cursor handles the keys that don't belong to a figure. */
  constructor(scroller: HTMLElement, entering: Entering, cursor: GridCursor) {
    this.#scroller = scroller;
    this.#entering = entering;
    this.#cursor = cursor;
  }

  /** Handles keys until the returned function is called. */
  hold(): () => void {
    const end = new AbortController();
    const listening = { capture: true, signal: end.signal };
    document.addEventListener("keydown", this.#onKeyDown, listening);
    document.addEventListener("focusout", this.#noteTime, listening);
    return () => end.abort();
  }

  readonly #noteTime = (): void => {
    this.#heldAt = performance.now();
  };

  readonly #onKeyDown = (event: KeyboardEvent): void => {
    if (isForWord(event)) return;
    const holder = findHolder(this.#scroller);
    this.#noteWriting(holder);
    if (!this.#isForGrid(event, holder)) {
      this.#entering.noteLook();
      return;
    }
    this.#noteTime();
    const field = findField(this.#scroller);
    (field ?? this.#scroller).focus({ preventScroll: true });
    const isCaretAtEnd = field?.selectionEnd === field?.value.length;
    const isFor = this.#entering.press(event, this.#cursor, isCaretAtEnd);
    if (!this.#entering.cell) this.#scroller.focus({ preventScroll: true });
    if (isFor === "page") return;
    event.stopPropagation();
    if (isFor === "grid") this.#cursor.onKeyDown(event);
    else if (isFor === "field" && field) this.#write(event, field);
    else event.preventDefault();
  };

  #noteWriting(holder: Holder): void {
    const isOver = !this.#elsewhere?.checkVisibility({
      checkOpacity: true,
      checkVisibilityCSS: true,
    });
    if (holder === "grid" || isOver) this.#elsewhere = undefined;
    if (holder === "other") this.#elsewhere ??= document.activeElement?.parentElement;
  }

  #isForGrid(event: KeyboardEvent, holder: Holder): boolean {
    if (!this.#entering.isUnderWay) return findFocused() === this.#scroller;
    if (holder === "other" || this.#elsewhere) return false;
    if (holder !== "message") return true;
    // These keys would close the message. Users who have had the time to see it want that.
    const isAnswer = event.key === "Enter" || event.key === "Tab";
    if (isAnswer) return performance.now() - this.#heldAt < LOOK_UP_MS;
    const { between } = meaningOf(event);
    return between === "writes" || between === "leads";
  }

  /**
   * Browsers write into the field themselves, but not if it can't have the focus, for example behind a
   * message.
   */
  #write(event: KeyboardEvent, field: HTMLInputElement): void {
    if (hasKeys(field)) {
      writeDecimalSign(event);
      return;
    }
    event.preventDefault();
    const key = readSign(event);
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

/** Whether the browser writes keys into the field. It doesn't behind a mask. */
function hasKeys(field: Element): boolean {
  const isSeen = field.checkVisibility({ checkVisibilityCSS: true });
  return document.activeElement === field && isSeen && isReachable(field);
}

/** Also finds the focused element within custom elements, if they allow that. */
function findFocused(): Element {
  let focused = document.activeElement ?? document.body;
  while (focused.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
  return focused;
}
