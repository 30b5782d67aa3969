import { type RefObject, useEffect } from "react";
import { giveFocus, isFocusLost, isReachable, STOPS } from "./focus.ts";

/**
 * Keeps the keyboard's place in a part of the page, such as a window or a toolbar, when what has the
 * focus there is disabled, covered or gone:
 * - What can't be used for now gets the focus back as soon as it can. Until then the part itself has
 *   it, so that keys still arrive there.
 * - What is gone leaves it to its neighbour.
 * Whoever goes elsewhere by a key or a click is not called back. No such part stands in another.
 */
export function useHeldFocus(part: RefObject<HTMLElement | null>): void {
  useEffect(() => (part.current ? holdFocus(part.current) : undefined), [part]);
}

/** Until the returned function is called. */
function holdFocus(part: HTMLElement): () => void {
  /** Has the focus, or had it when it was lost. */
  let last: HTMLElement | undefined;
  /** How many stops lie before it. */
  let place = 0;
  /** There was a frame around it. */
  let hasFrame = false;
  /** The part has the focus in its stead. */
  let isWaiting = false;
  /** It was a click that led nowhere. */
  let isPressed = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = new AbortController();
  const { signal } = end;
  const listStops = () => [...part.querySelectorAll<HTMLElement>(STOPS)];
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
    if (isPressed && !isWaiting && isReachable(last)) {
      return giveFocus(part, { hasFrame: false, preventScroll: true });
    }
    if (!last.isConnected) {
      const stops = listStops();
      last = stops[place] ?? stops.at(-1) ?? part;
    }
    isWaiting = !isReachable(last);
    giveFocus(isWaiting ? part : last, { hasFrame, preventScroll: isWaiting });
  };
  // While the focus passes on from one element to another, it is nowhere for a moment.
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
