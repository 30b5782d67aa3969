import { type RefObject, useEffect } from "react";
import { giveFocus, isFocusable, isFocusLost, TAB_STOPS } from "./focus.ts";

/**
 * Keeps the keyboard focus in a part of the page, such as a window or a toolbar. When the focused element is
 * disabled, covered or removed:
 *
 * - A disabled or covered element gets the focus back when it can be used again. Until then, the part itself
 *   has the focus, so that keys still arrive there.
 * - If the element was removed, its neighbour gets the focus.
 *
 * The focus doesn't return if the user has moved it elsewhere with a key or a click. Parts with this hook
 * must not contain each other.
 */
export function useFocusRecovery(part: RefObject<HTMLElement | null>): void {
  useEffect(() => (part.current ? recoverFocus(part.current) : undefined), [part]);
}

/** Returns a function that ends the recovery. */
function recoverFocus(part: HTMLElement): () => void {
  /** The element of the part that has the focus, or had it last. */
  let last: HTMLElement | undefined;
  /** The position of `lastFocused` among the elements at which the Tab key stops. */
  let place = 0;
  /** Whether `lastFocused` had a visible outline. */
  let hasFrame = false;
  /** Whether the part itself has the focus, because `lastFocused` can't be used now. */
  let isWaiting = false;
  /** Whether the user has clicked since `lastFocused` got the focus. */
  let isPressed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = new AbortController();
  const { signal } = end;
  const listStops = () => [...part.querySelectorAll<HTMLElement>(TAB_STOPS)];
  if (!part.hasAttribute("tabindex")) part.tabIndex = -1;

  const remember = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement) || target === part) return;
    last = target;
    place = listStops().filter((stop) => isBefore(stop, target)).length;
    hasFrame = target.matches(":focus-visible");
    isWaiting = false;
    isPressed = false;
  };
  const settle = () => {
    const isLost = isFocusLost() || (isWaiting && document.activeElement === part);
    if (!last || !isLost) return;
    if (isPressed && !isWaiting && isFocusable(last)) {
      return giveFocus(part, { hasFrame: false, preventScroll: true });
    }
    if (!last.isConnected) {
      const stops = listStops();
      last = stops[place] ?? stops.at(-1) ?? part;
    }
    isWaiting = !isFocusable(last);
    giveFocus(isWaiting ? part : last, { hasFrame, preventScroll: isWaiting });
  };
  // Waits, because no element has the focus for a moment while it moves from one to another.
  const settleSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(settle);
  };
  const release = (target: EventTarget | null) => {
    if (target instanceof Node && !part.contains(target)) last = undefined;
  };
  const press = ({ target }: Event) => {
    isPressed = true;
    release(target);
  };

  part.addEventListener("focusin", remember, { signal });
  part.addEventListener(
    "focusout",
    ({ relatedTarget }) => {
      release(relatedTarget);
      settleSoon();
    },
    { signal },
  );
  document.addEventListener("pointerdown", press, { capture: true, signal });
  const observer = new MutationObserver(settleSoon);
  observer.observe(part, {
    childList: true,
    subtree: true,
    attributeFilter: ["disabled", "hidden", "inert"],
  });
  return () => {
    end.abort();
    observer.disconnect();
    clearTimeout(timer);
  };
}

function isBefore(one: Node, other: Node): boolean {
  return Boolean(other.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_PRECEDING);
}
