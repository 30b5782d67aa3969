import { TREMBLE_PX } from "../../core/tremble.ts";
import { ignoreRelease } from "./taps.ts";

/** Something in somebody's hand. */
export interface Held {
  /** Nobody moves it any more. */
  readonly ended: AbortSignal;
  follow(event: MouseEvent): void;
  release(event: MouseEvent): void;
  /** It goes back to where it was. */
  putBack(): void;
}

/**
 * Moves a held thing with the pointer that was pressed on it, until that is released. When the browser
 * takes the pointer away, such as for a second finger, it goes back. So it does by Escape, and when a mouse
 * was let go where nobody heard of it, such as in another window.
 */
export function trackPointer(press: PointerEvent, element: HTMLElement, held: Held): void {
  const signal = held.ended;
  let last = press;
  let hasMoved = false;
  const isOther = (event: PointerEvent) => event.pointerId !== press.pointerId;
  const giveUp = () => {
    ignoreRelease();
    held.putBack();
  };
  const move = (event: PointerEvent) => {
    if (isOther(event)) return;
    if (event.buttons === 0) {
      held.putBack();
      return;
    }
    const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY);
    if (!hasMoved && distance <= TREMBLE_PX) return;
    // Not earlier, or taps in the content would miss their buttons.
    if (!hasMoved && element.isConnected) element.setPointerCapture(event.pointerId);
    if (!hasMoved) giveUpByEscape(giveUp, signal);
    hasMoved = true;
    last = event;
    held.follow(event);
  };
  const scroll = () => {
    if (hasMoved) held.follow(last);
  };
  const release = (event: PointerEvent) => {
    if (isOther(event)) return;
    if (hasMoved) ignoreRelease();
    held.release(event);
  };
  const cancel = (event: PointerEvent) => {
    if (!isOther(event)) held.putBack();
  };
  window.addEventListener("pointermove", move, { signal });
  window.addEventListener("pointerup", release, { signal });
  window.addEventListener("pointercancel", cancel, { signal });
  window.addEventListener("scroll", scroll, { signal, capture: true });
  // What was pressed may be drawn anew. Browsers go on asking the old element alone whether to scroll.
  press.target?.addEventListener("touchmove", keepStill, { signal, passive: false });
  // The browser would rather select texts, drag pictures and links away, or show a menu for them.
  for (const type of ["selectstart", "dragstart", "contextmenu"]) {
    window.addEventListener(type, (event) => event.preventDefault(), { signal });
  }
}

function keepStill(event: Event): void {
  if (event.cancelable) event.preventDefault();
}

/** While somebody holds a thing, this key means nothing else, such as to close the window around it. */
export function giveUpByEscape(giveUp: () => void, signal: AbortSignal): void {
  const hear = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    giveUp();
  };
  window.addEventListener("keydown", hear, { capture: true, signal });
}
