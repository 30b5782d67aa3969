import { type RefObject, useEffect } from "react";

const CONTROLS = ":is(button, input, select, textarea, [tabindex]):enabled:not([tabindex='-1'])";

/**
 * A row goes, and with it the button that has removed it. Its neighbour gets the focus then, as keys
 * would reach the dialog no more.
 */
export function useHeldFocus(dialog: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const { current } = dialog;
    if (!current) return;
    let last: Element | undefined;
    let place = 0;
    const list = () => [...current.querySelectorAll<HTMLElement>(CONTROLS)];
    const remember = ({ target }: FocusEvent) => {
      if (!(target instanceof HTMLElement)) return;
      last = target;
      place = list().indexOf(target);
    };
    const hold = () => {
      if (!last || last.isConnected || document.activeElement !== document.body) return;
      const controls = list();
      (controls[place] ?? controls.at(-1))?.focus();
    };
    current.addEventListener("focusin", remember);
    const observer = new MutationObserver(hold);
    observer.observe(current, { childList: true, subtree: true });
    return () => {
      observer.disconnect();
      current.removeEventListener("focusin", remember);
    };
  }, [dialog]);
}
