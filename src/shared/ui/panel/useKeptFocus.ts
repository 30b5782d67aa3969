import { type RefObject, useEffect } from "react";

/**
 * What has the focus can go while the page stays, such as a row that was removed or a folder that
 * was opened. Keyboards and screen readers then go on from the title of the page.
 */
export function useKeptFocus(pages: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const observer = new MutationObserver(() => {
      if (document.activeElement !== document.body) return;
      const title = pages.current?.querySelector<HTMLElement>(
        ":scope .card:not([inert]) .header-title",
      );
      // In a search field it would call up the keyboard of a phone.
      if (!(title instanceof HTMLInputElement)) title?.focus({ preventScroll: true });
    });
    // The load mask, too, gives back a focus whose element may have gone meanwhile.
    observer.observe(document.body, { childList: true, subtree: true });
    return () => observer.disconnect();
  }, [pages]);
}
