import { FIELDS } from "../focus.ts";

/** Other keys than those for a whole page may mean one of these itself. */
const CONTROLS = "button, a, input, [role]";
const LINE_PX = 40;
/** Of what was in view, the last lines stay there. */
const PAGE_PART = 0.875;

/**
 * Browsers scroll what lies around the focus. After a page or a card has come, that is its title, or a
 * button beside it, and what scrolls lies below. There, the keys scroll that.
 */
export function scrollByKeys(): void {
  addEventListener("keydown", (event) => {
    const { defaultPrevented, target, key, altKey, ctrlKey, metaKey } = event;
    if (defaultPrevented || altKey || ctrlKey || metaKey || !(target instanceof Element)) return;
    if (target.matches(FIELDS) || (target.matches(CONTROLS) && !key.startsWith("Page"))) return;
    const scroller = findScroller(target);
    const stepPx = scroller && readStep(event, scroller);
    if (stepPx === undefined) return;
    event.preventDefault();
    scroller?.scrollBy({ top: stepPx });
  });
}

function readStep({ key, shiftKey }: KeyboardEvent, scroller: Element): number | undefined {
  const { clientHeight, scrollHeight } = scroller;
  const pagePx = clientHeight * PAGE_PART;
  const steps: Readonly<Record<string, number>> = {
    " ": shiftKey ? -pagePx : pagePx,
    PageDown: pagePx,
    PageUp: -pagePx,
    ArrowDown: LINE_PX,
    ArrowUp: -LINE_PX,
    Home: -scrollHeight,
    End: scrollHeight,
  };
  return steps[key];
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
