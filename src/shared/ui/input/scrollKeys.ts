import { FIELDS } from "../focus.ts";

/** These elements may need the keys themselves, except Page Up and Page Down. */
const CONTROLS = "button, a, input, [role]";
const LINE_PX = 40;
/** Scrolls by less than a whole page, so that the last lines stay visible. */
const PAGE_PART = 0.875;

/** How far each key scrolls, in pixels. */
const STEPS: Readonly<Record<string, (scroller: Element) => number>> = {
  PageDown: ({ clientHeight }) => clientHeight * PAGE_PART,
  PageUp: ({ clientHeight }) => -clientHeight * PAGE_PART,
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
    const step = readStep(event);
    if (!step || defaultPrevented || !(target instanceof Element) || target.matches(FIELDS)) return;
    if (target.matches(CONTROLS) && !event.key.startsWith("Page")) return;
    const scroller = findScroller(target);
    if (!scroller) return;
    event.preventDefault();
    scroller.scrollBy({ top: step(scroller) });
  });
}

function readStep({ key, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent) {
  if (altKey || ctrlKey || metaKey) return undefined;
  return STEPS[key === " " ? `Page${shiftKey ? "Up" : "Down"}` : key];
}

/**
 * Returns the scrolling element that takes up most of the page or card. Undefined if the browser already
 * scrolls something around the focus.
 */
function findScroller(focused: Element): Element | undefined {
  const part = focused.closest(".card, dialog");
  if (!part) return undefined;
  for (let around: Element | null = focused; around; around = around.parentElement) {
    if (isScrollable(around)) return undefined;
  }
  const isLarge = ({ clientWidth, clientHeight }: Element) =>
    clientWidth > part.clientWidth / 2 && clientHeight > part.clientHeight / 2;
  return [...part.querySelectorAll("*")].find(
    (element) => isLarge(element) && isScrollable(element),
  );
}

function isScrollable(element: Element): boolean {
  if (element.scrollHeight <= element.clientHeight) return false;
  const { overflowY, visibility } = getComputedStyle(element);
  return /auto|scroll/.test(overflowY) && visibility === "visible";
}
