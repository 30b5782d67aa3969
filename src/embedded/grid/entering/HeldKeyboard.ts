import type { GridCursor } from "../../../shared/grid-cells/GridCursor.ts";
import { isReachable } from "../../../shared/ui/focus.ts";
import { isForWord, LOOK_UP_MS } from "../../../shared/ui/input/keys.ts";
import { readSign, writeDecimalSign } from "../../controls/fields/writeDecimalSign.ts";
import type { Entering } from "./Entering.ts";
import { meaningOf } from "./figureKeys.ts";

/** Messages and masks take the keyboard by themselves, and have no use for figures. */
const MESSAGES = `:is(dialog, [role=dialog], [role=alertdialog], [aria-modal=true], [role=button],
  :is(button, [tabindex="-1"]):not([role], select)):not(:read-write)`;

/**
 * What has the keyboard:
 * - `grid`: the cells, or the field over one of them;
 * - `nothing`: what had it is gone, or lies behind a message or a mask;
 * - `message`: something that nobody writes in;
 * - `other`: whatever else there is, which has a use for its keys.
 */
type Holder = "grid" | "nothing" | "message" | "other";

/** `part` is the scroller of the grid, or the field over it. */
function findHolder(part: HTMLElement): Holder {
  const focused = findFocused();
  if (focused.parentElement === part.parentElement) return "grid";
  if (focused === document.body || !isReachable(focused)) return "nothing";
  // Some custom elements let nobody look in, and have a field there.
  const isHidden = focused.localName.includes("-") && focused.hasAttribute("role");
  return !isHidden && focused.matches(MESSAGES) ? "message" : "other";
}

/** The one over a cell in which a figure is being written. The scroller holds the cells of its grid. */
export function findField({ parentElement: grid }: Element): HTMLInputElement | null {
  return grid?.querySelector<HTMLInputElement>(".grid-cell-edit-numeric-input") ?? null;
}

/** Nobody else has it. */
export function isKeyboardFree(part: HTMLElement): boolean {
  const holder = findHolder(part);
  return holder === "grid" || holder === "nothing";
}

/**
 * Tells which keys are for the grid. Nobody who looks at the paper sees that a message, a mask or a script of
 * the page has taken the keyboard. So whoever enters figures keeps it, until he or she presses elsewhere.
 */
export class HeldKeyboard {
  readonly #scroller: HTMLElement;
  readonly #entering: Entering;
  readonly #cursor: GridCursor;
  /** Where else its user writes. A chat may put its field away while it sends that. */
  #elsewhere: Element | null | undefined = undefined;
  /** When a key was for the grid last, or something else took the keyboard. */
  #heldAt = Number.NEGATIVE_INFINITY;

  /** The cursor takes the keys that are for no figure. */
  constructor(scroller: HTMLElement, entering: Entering, cursor: GridCursor) {
    this.#scroller = scroller;
    this.#entering = entering;
    this.#cursor = cursor;
  }

  /** Until the returned function is called. */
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
    // These two would answer it. Whoever has seen by now what has taken the keyboard means that.
    const isAnswer = event.key === "Enter" || event.key === "Tab";
    if (isAnswer) return performance.now() - this.#heldAt < LOOK_UP_MS;
    const { between } = meaningOf(event);
    return between === "writes" || between === "leads";
  }

  /** The browser does that, but not for a field that can't have the keyboard, as behind a message. */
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
