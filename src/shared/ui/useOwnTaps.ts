import { type MouseEvent, useLayoutEffect, useRef } from "react";

/**
 * What a part of the page does first with each click in it, for as long as this content stands there:
 * the second half of a double tap belongs to what the first half has hit, and maybe replaced by this.
 */
export function useOwnTaps(content?: unknown): (event: MouseEvent) => void {
  const isTapped = useRef(false);
  const wasBack = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it begins anew with other content.
  useLayoutEffect(() => {
    isTapped.current = false;
  }, [content]);
  return (event) => {
    const isBack = event.target instanceof Element && event.target.closest(".back-button") !== null;
    // Two quick taps on Back lead two steps back.
    const isMeant = isBack && wasBack.current;
    const isSecondHalf = event.detail === 2 && !isTapped.current && !isMeant;
    wasBack.current = isBack;
    // Whoever goes on tapping means what lies there by now.
    isTapped.current = true;
    if (!isSecondHalf) return;
    event.stopPropagation();
    event.preventDefault();
  };
}
