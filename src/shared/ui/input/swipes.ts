import { TAP_TOLERANCE_PX } from "../../core/tapTolerance.ts";

/**
 * Works around a fault of Chromium: where `touch-action` forbids scrolling, a swipe continues invisibly, and
 * the next tap only stops it. In parts of the page that match the selector, such swipes end when the finger
 * is lifted.
 */
export function endInvisibleSwipes(selector: string): void {
  const checkPress = (press: PointerEvent) => {
    const { isPrimary, pointerType, target } = press;
    if (!isPrimary || pointerType !== "touch" || !(target instanceof Element)) return;
    if (target.closest(selector) && !(canScroll(target, "x") && canScroll(target, "y"))) {
      preventSwipe(press, target);
    }
  };
  addEventListener("pointerdown", checkPress, true);
}

function preventSwipe(press: PointerEvent, target: Element): void {
  const controller = new AbortController();
  const { signal } = controller;
  let isPrevented = false;
  const handleTouchMove = (event: TouchEvent) => {
    const [finger, second] = event.touches;
    // With two fingers, the user may want to zoom.
    if (!finger || second) return;
    const x = Math.abs(finger.clientX - press.clientX);
    const y = Math.abs(finger.clientY - press.clientY);
    if (!isPrevented && Math.max(x, y) <= TAP_TOLERANCE_PX) return;
    // The first direction in which the finger moves counts until it is lifted.
    isPrevented ||= !canScroll(target, x > y ? "x" : "y");
    if (!isPrevented) controller.abort();
    else if (event.cancelable) event.preventDefault();
  };
  // Must be on the pressed element. Even if that is replaced in the page, only this element gets the events
  // of the finger. Safari would ignore a listener that is added during a touch, but Chromium doesn't.
  target.addEventListener("touchmove", handleTouchMove as EventListener, {
    signal,
    passive: false,
  });
  for (const type of ["pointerup", "pointercancel"]) {
    addEventListener(type, () => controller.abort(), { signal, capture: true });
  }
}

/**
 * Whether a finger can scroll in this direction, according to the styles of the element and those around it.
 * The search ends at the first element that scrolls.
 */
function canScroll(element: Element, axis: "x" | "y"): boolean {
  const { touchAction, overflow } = getComputedStyle(element);
  if (!/auto|manipulation/.test(touchAction) && !touchAction.includes(`pan-${axis}`)) return false;
  const parent = element.parentElement;
  return !parent || /auto|scroll/.test(overflow) || canScroll(parent, axis);
}
