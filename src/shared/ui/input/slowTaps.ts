import { TREMBLE_PX } from "../../core/tremble.ts";
import { isStop } from "./LongPress.ts";

/** Browsers that give a click themselves have done so by then. */
const CLICK_MS = 50;

/**
 * Android takes a finger that stays for one that asks for a menu, and gives no click when it leaves. Where
 * there is no menu, a slow hand has tapped all the same. Links and texts are left to the browser.
 */
export function hearSlowTaps(): void {
  let press: PointerEvent | undefined;
  let asked: Event | undefined;
  const begin = (event: PointerEvent) => {
    press = event.pointerType === "touch" && !isStop(event) ? event : undefined;
    asked = undefined;
  };
  const ask = (event: Event) => {
    asked = press && event;
  };
  const lift = ({ clientX, clientY }: PointerEvent) => {
    const target = asked?.target;
    // Whatever has a menu, or is dragged, has kept the browser's from coming.
    if (!press || asked?.defaultPrevented || !(target instanceof Element)) return;
    const isTap = Math.hypot(clientX - press.clientX, clientY - press.clientY) <= TREMBLE_PX;
    press = undefined;
    if (!isTap || target.closest("a") || getComputedStyle(target).userSelect !== "none") return;
    const look = { bubbles: true, cancelable: true, detail: 1, clientX, clientY };
    setTimeout(() => asked && target.dispatchEvent(new MouseEvent("click", look)), CLICK_MS);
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
