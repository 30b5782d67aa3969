import { TREMBLE_PX } from "../../core/tremble.ts";
import { isStop } from "./LongPress.ts";

/** Browsers that give a click themselves have done so by then. */
const CLICK_MS = 50;

/**
 * Android takes a finger that stays for one that asks for a menu, and gives no click when it leaves. Where
 * there is no menu, a slow hand has tapped all the same: on buttons, and beside a card to close it.
 */
export function hearSlowTaps(): void {
  let press: PointerEvent | undefined;
  let pressed: Element | null;
  let asked: Event | undefined;
  const begin = (event: PointerEvent) => {
    press = event.pointerType === "touch" && !isStop(event) ? event : undefined;
    pressed = findAt(event);
    asked = undefined;
  };
  const ask = (event: Event) => {
    asked = press && event;
  };
  const lift = (event: PointerEvent) => {
    // Whatever has a menu, or is dragged, has kept the browser's from coming.
    if (!press || !asked || asked.defaultPrevented) return;
    const { target, clientX, clientY } = press;
    const isTap = Math.hypot(event.clientX - clientX, event.clientY - clientY) <= TREMBLE_PX;
    // A long press may have opened a menu there, which the browser has then asked for another one.
    const isThere = findAt(press) === pressed;
    press = undefined;
    if (!(target instanceof Element) || !isTap || !isThere || isForBrowser(target)) return;
    const look = { bubbles: true, cancelable: true, detail: 1, clientX, clientY };
    setTimeout(() => {
      if (!asked) return;
      target.dispatchEvent(new MouseEvent("click", look));
      // A finger opens it, and no click.
      if (target instanceof HTMLSelectElement) target.showPicker?.();
    }, CLICK_MS);
  };
  const forget = () => {
    press = undefined;
    asked = undefined;
  };
  addEventListener("pointerdown", begin, true);
  addEventListener("contextmenu", ask, true);
  addEventListener("pointerup", lift, true);
  // The browser's own menu has come, or the page scrolls.
  addEventListener("pointercancel", forget, true);
  addEventListener("click", forget, true);
}

/** A link, or a text of which the finger has marked a word. Beside all texts, it marks the nearest one. */
function isForBrowser(target: Element): boolean {
  const marked = getSelection();
  const isMarked = String(marked) !== "" && marked?.anchorNode?.parentElement === target;
  return target.closest("a") !== null || isMarked;
}

function findAt({ clientX, clientY }: PointerEvent): Element | null {
  return document.elementFromPoint(clientX, clientY);
}
