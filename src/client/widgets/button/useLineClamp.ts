import { type RefCallback, useCallback } from "react";

/**
 * Returns a ref for the text in a button. It cuts a long text off after the last line that fits completely.
 */
export function useLineClamp(): RefCallback<HTMLElement> {
  return useCallback((text) => {
    const row = text?.parentElement;
    const box = row?.parentElement;
    if (!text || !row || !box) return;
    const fit = () => {
      const { flexDirection, rowGap } = getComputedStyle(row);
      const iconAbove = flexDirection.startsWith("column") && text.previousElementSibling;
      const iconHeight = iconAbove ? iconAbove.clientHeight + Number.parseFloat(rowGap) : 0;
      const lineHeight = Number.parseFloat(getComputedStyle(text).lineHeight);
      const lines = Math.floor((box.clientHeight - iconHeight) / lineHeight);
      text.style.setProperty("--lines", String(Math.max(1, lines)));
    };
    const observer = new ResizeObserver(fit);
    observer.observe(box);
    return () => observer.disconnect();
  }, []);
}
