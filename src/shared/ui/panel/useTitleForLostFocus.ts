import { type RefObject, useEffect } from "react";
import { focusPage } from "../focus.ts";

/**
 * What has the focus can go while the page stays, such as a row that was removed or a folder that
 * was opened. Keyboards and screen readers then go on from the title of the page.
 */
export function useTitleForLostFocus(pages: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const observer = new MutationObserver(() => {
      if (document.activeElement !== document.body) return;
      focusPage(pages.current?.querySelector<HTMLElement>(".card:not([inert])"));
    });
    // The load mask, too, gives back a focus whose element may have gone meanwhile.
    observer.observe(document.body, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, [pages]);
}
