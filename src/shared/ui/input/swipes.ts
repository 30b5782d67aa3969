import { TREMBLE_PX } from "../../core/tremble.ts";

/**
 * Where styles keep a finger from scrolling, Chromium lets its swipe roll on all the same, unseen, and takes
 * the next tap for what stops it: that presses nothing. A swipe that these parts of the page ask for
 * themselves doesn't roll.
 */
export function endSwipes(parts: string): void {
  const watch = (press: PointerEvent) => {
    const { isPrimary, pointerType, target } = press;
    if (!isPrimary || pointerType !== "touch" || !(target instanceof Element)) return;
    if (target.closest(parts) && !(scrolls(target, "x") && scrolls(target, "y"))) {
      keepSwipe(press, target);
    }
  };
  addEventListener("pointerdown", watch, true);
}

function keepSwipe(press: PointerEvent, target: Element): void {
  const ended = new AbortController();
  const { signal } = ended;
  let isKept = false;
  const move = (event: TouchEvent) => {
    const [finger, second] = event.touches;
    // Two may enlarge the page.
    if (!finger || second) return;
    const x = Math.abs(finger.clientX - press.clientX);
    const y = Math.abs(finger.clientY - press.clientY);
    if (!isKept && Math.max(x, y) <= TREMBLE_PX) return;
    // Where it goes first counts until it leaves.
    isKept ||= !scrolls(target, x > y ? "x" : "y");
    if (!isKept) ended.abort();
    else if (event.cancelable) event.preventDefault();
  };
  // What was pressed may be drawn anew, and goes on hearing of its finger alone.
  target.addEventListener("touchmove", move as EventListener, { signal, passive: false });
  for (const type of ["pointerup", "pointercancel"]) {
    addEventListener(type, () => ended.abort(), { signal, capture: true });
  }
}

/** Whether a finger may scroll what lies around an element. What scrolls itself asks nobody further out. */
function scrolls(element: Element, axis: "x" | "y"): boolean {
  const { touchAction, overflow } = getComputedStyle(element);
  if (!/auto|manipulation/.test(touchAction) && !touchAction.includes(`pan-${axis}`)) return false;
  const around = element.parentElement;
  return !around || /auto|scroll/.test(overflow) || scrolls(around, axis);
}
