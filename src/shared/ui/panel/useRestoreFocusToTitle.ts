import { type RefObject, useEffect } from "react";
import { focusPageTitle } from "../focus.ts";

/**
 * The focused element may disappear while its page stays, for example because a row was removed or a folder
 * was opened. The title of the page then gets the focus, so that keyboards and screen readers continue there.
 */
export function useRestoreFocusToTitle(pages: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const observer = new MutationObserver(() => {
      if (document.activeElement !== document.body) return;
      focusPageTitle(pages.current?.querySelector<HTMLElement>(".card:not([inert])"));
    });
    // Observes the whole document, because the load mask may return the focus to an element that is gone.
    observer.observe(document.body, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, [pages]);
}
