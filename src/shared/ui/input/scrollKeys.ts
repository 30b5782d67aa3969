import { FIELDS } from "../focus.ts";

/** Other keys than those for a whole page may mean one of these itself. */
const CONTROLS = "button, a, input, [role]";
const LINE_PX = 40;
/** Of what was in view, the last lines stay there. */
const PAGE_PART = 0.875;

/** How far each key leads in what scrolls. */
const STEPS: Readonly<Record<string, (scroller: Element) => number>> = {
  PageDown: ({ clientHeight }) => clientHeight * PAGE_PART,
  PageUp: ({ clientHeight }) => -clientHeight * PAGE_PART,
  ArrowDown: () => LINE_PX,
  ArrowUp: () => -LINE_PX,
  Home: ({ scrollHeight }) => -scrollHeight,
  End: ({ scrollHeight }) => scrollHeight,
};

/**
 * Browsers scroll what lies around the focus. After a page or a card has come, that is its title, or a
 * button beside it, and what scrolls lies below. There, the keys scroll that.
 */
export function scrollByKeys(): void {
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

/** What takes up most of the page or card around the focus, unless the browser finds something itself. */
function findScroller(focused: Element): Element | undefined {
  const part = focused.closest(".card, dialog");
  if (!part) return undefined;
  for (let around: Element | null = focused; around; around = around.parentElement) {
    if (scrolls(around)) return undefined;
  }
  const isLarge = ({ clientWidth, clientHeight }: Element) =>
    clientWidth > part.clientWidth / 2 && clientHeight > part.clientHeight / 2;
  return [...part.querySelectorAll("*")].find((element) => isLarge(element) && scrolls(element));
}

function scrolls(element: Element): boolean {
  if (element.scrollHeight <= element.clientHeight) return false;
  const { overflowY, visibility } = getComputedStyle(element);
  return /auto|scroll/.test(overflowY) && visibility === "visible";
}
