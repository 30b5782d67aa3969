import { FIELD_SELECTOR } from "../focus.ts";

/** These elements may need the keys themselves, except Page Up and Page Down. */
const CONTROL_SELECTOR = "button, a, input, [role]";
const LINE_PX = 40;
/** Scrolls by less than a whole page, so that the last lines stay visible. */
const PAGE_SHARE = 0.875;

/** How far each key scrolls, in pixels. */
const SCROLL_STEPS: Readonly<Record<string, (scroller: Element) => number>> = {
  PageDown: ({ clientHeight }) => clientHeight * PAGE_SHARE,
  PageUp: ({ clientHeight }) => -clientHeight * PAGE_SHARE,
  ArrowDown: () => LINE_PX,
  ArrowUp: () => -LINE_PX,
  Home: ({ scrollHeight }) => -scrollHeight,
  End: ({ scrollHeight }) => scrollHeight,
};

/**
 * Lets the keys scroll a page while its title, or a button beside it, has the focus. Browsers only scroll
 * what is around the focus, but the content is below the title.
 */
export function enableScrollKeys(): void {
  addEventListener("keydown", (event) => {
    const { defaultPrevented, target } = event;
    const step = findScrollStep(event);
    if (!step || defaultPrevented || !(target instanceof Element) || target.matches(FIELD_SELECTOR))
      return;
    if (target.matches(CONTROL_SELECTOR) && !event.key.startsWith("Page")) return;
    const scroller = findScroller(target);
    if (!scroller) return;
    event.preventDefault();
    scroller.scrollBy({ top: step(scroller) });
  });
}

function findScrollStep({ key, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent) {
  if (altKey || ctrlKey || metaKey) return undefined;
  return SCROLL_STEPS[key === " " ? `Page${shiftKey ? "Up" : "Down"}` : key];
}

/**
 * Returns the scrolling element that takes up most of the page or card. Undefined if the browser already
 * scrolls something around the focus.
 */
function findScroller(focused: Element): Element | undefined {
  const page = focused.closest(".card, dialog");
  if (!page) return undefined;
  for (let ancestor: Element | null = focused; ancestor; ancestor = ancestor.parentElement) {
    if (isScrollable(ancestor)) return undefined;
  }
  const isLarge = ({ clientWidth, clientHeight }: Element) =>
    clientWidth > page.clientWidth / 2 && clientHeight > page.clientHeight / 2;
  return [...page.querySelectorAll("*")].find(
    (element) => isLarge(element) && isScrollable(element),
  );
}

function isScrollable(element: Element): boolean {
  if (element.scrollHeight <= element.clientHeight) return false;
  const { overflowY, visibility } = getComputedStyle(element);
  return /auto|scroll/.test(overflowY) && visibility === "visible";
}
