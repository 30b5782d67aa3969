import { TAP_TOLERANCE_PX } from "../../core/tapTolerance.ts";
import { ignoreClickOnRelease } from "./taps.ts";

export interface DraggedElement {
  /** Aborts when the drag has ended. */
  readonly ended: AbortSignal;
  followPointer(event: MouseEvent): void;
  drop(event: MouseEvent): void;
  /** Moves the element back to where it was. */
  putBack(): void;
}

/**
 * Moves an element with the pointer until the user releases it. The element goes back if the user presses
 * Escape, or if the browser cancels the drag, for example because of a second finger. It also goes back if
 * the mouse button was released in another window, where the page can't notice it.
 */
export function dragWithPointer(
  press: PointerEvent,
  element: HTMLElement,
  dragged: DraggedElement,
): void {
  const signal = dragged.ended;
  let last = press;
  let hasMoved = false;
  const isOtherPointer = (event: PointerEvent) => event.pointerId !== press.pointerId;
  const cancelDrag = () => {
    ignoreClickOnRelease();
    dragged.putBack();
  };
  const move = (event: PointerEvent) => {
    if (isOtherPointer(event)) return;
    if (event.buttons === 0) {
      dragged.putBack();
      return;
    }
    const distance = Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY);
    if (!hasMoved && distance <= TAP_TOLERANCE_PX) return;
    // Capture the pointer only now. Otherwise, buttons inside the element would miss their taps.
    if (!hasMoved && element.isConnected) element.setPointerCapture(event.pointerId);
    if (!hasMoved) cancelOnEscape(cancelDrag, signal);
    hasMoved = true;
    last = event;
    dragged.followPointer(event);
  };
  const scroll = () => {
    if (hasMoved) dragged.followPointer(last);
  };
  const release = (event: PointerEvent) => {
    if (isOtherPointer(event)) return;
    if (hasMoved) ignoreClickOnRelease();
    dragged.drop(event);
  };
  const cancel = (event: PointerEvent) => {
    if (!isOtherPointer(event)) dragged.putBack();
  };
  window.addEventListener("pointermove", move, { signal });
  window.addEventListener("pointerup", release, { signal });
  window.addEventListener("pointercancel", cancel, { signal });
  window.addEventListener("scroll", scroll, { signal, capture: true });
  // Listen on the pressed element, even if it may be replaced in the page. Browsers ask only this element
  // whether to scroll. Safari ignores this listener, because it didn't exist before the touch. There, the
  // caller must prevent scrolling, as `usePreventTouchScroll` does.
  press.target?.addEventListener("touchmove", preventScroll, { signal, passive: false });
  // During a drag, the browser must not select text, drag images and links away, or show a menu for them.
  for (const type of ["selectstart", "dragstart", "contextmenu"]) {
    window.addEventListener(type, (event) => event.preventDefault(), { signal });
  }
}

function preventScroll(event: Event): void {
  if (event.cancelable) event.preventDefault();
}

/**
 * Calls `cancel` when the user presses Escape. During a drag, the key has no other effect, such as closing a
 * dialog.
 */
export function cancelOnEscape(cancel: () => void, signal: AbortSignal): void {
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    event.stopPropagation();
    cancel();
  };
  window.addEventListener("keydown", handleKey, { capture: true, signal });
}
