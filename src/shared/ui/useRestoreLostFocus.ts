import { type RefObject, useEffect } from "react";
import { focusElement, isFocusable, isFocusLost, TAB_STOP_SELECTOR } from "./focus.ts";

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
export function useRestoreLostFocus(part: RefObject<HTMLElement | null>): void {
  useEffect(() => (part.current ? startFocusRecovery(part.current) : undefined), [part]);
}

/** Returns a function that ends the recovery. */
function startFocusRecovery(part: HTMLElement): () => void {
  /** The element of the part that has the focus, or had it last. */
  let lastFocused: HTMLElement | undefined;
  /** The position of `lastFocused` among the elements at which the Tab key stops. */
  let lastIndex = 0;
  /** Whether `lastFocused` had a visible outline. */
  let hasOutline = false;
  /** Whether the part itself has the focus, because `lastFocused` is disabled or covered. */
  let isPartFocused = false;
  /** Whether the user has clicked since `lastFocused` got the focus. */
  let hasClicked = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const controller = new AbortController();
  const { signal } = controller;
  const listTabStops = () => [...part.querySelectorAll<HTMLElement>(TAB_STOP_SELECTOR)];
  if (!part.hasAttribute("tabindex")) part.tabIndex = -1;

  const rememberFocused = ({ target }: FocusEvent) => {
    if (!(target instanceof HTMLElement) || target === part) return;
    lastFocused = target;
    lastIndex = listTabStops().filter((stop) => isBefore(stop, target)).length;
    hasOutline = target.matches(":focus-visible");
    isPartFocused = false;
    hasClicked = false;
  };
  const restoreFocus = () => {
    const isLost = isFocusLost() || (isPartFocused && document.activeElement === part);
    if (!lastFocused || !isLost) return;
    if (hasClicked && !isPartFocused && isFocusable(lastFocused)) {
      return focusElement(part, { hasOutline: false, preventScroll: true });
    }
    if (!lastFocused.isConnected) {
      const stops = listTabStops();
      lastFocused = stops[lastIndex] ?? stops.at(-1) ?? part;
    }
    isPartFocused = !isFocusable(lastFocused);
    focusElement(isPartFocused ? part : lastFocused, { hasOutline, preventScroll: isPartFocused });
  };
  // Waits a moment, because no element has the focus while it moves from one to another.
  const restoreFocusSoon = () => {
    clearTimeout(timer);
    timer = setTimeout(restoreFocus);
  };
  const forgetIfOutside = (target: EventTarget | null) => {
    if (target instanceof Node && !part.contains(target)) lastFocused = undefined;
  };
  const handlePointerDown = ({ target }: Event) => {
    hasClicked = true;
    forgetIfOutside(target);
  };

  part.addEventListener("focusin", rememberFocused, { signal });
  part.addEventListener(
    "focusout",
    ({ relatedTarget }) => {
      forgetIfOutside(relatedTarget);
      restoreFocusSoon();
    },
    { signal },
  );
  document.addEventListener("pointerdown", handlePointerDown, { capture: true, signal });
  const observer = new MutationObserver(restoreFocusSoon);
  observer.observe(part, {
    childList: true,
    subtree: true,
    attributeFilter: ["disabled", "hidden", "inert"],
  });
  return () => {
    controller.abort();
    observer.disconnect();
    clearTimeout(timer);
  };
}

function isBefore(one: Node, other: Node): boolean {
  return Boolean(other.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_PRECEDING);
}
