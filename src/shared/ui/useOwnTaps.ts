import { type MouseEvent, useLayoutEffect, useRef } from "react";

/**
 * What a part of the page does first with each click in it, for as long as this content stands there:
 * the second half of a double tap belongs to what the first half has hit, and maybe replaced by this.
 */
export function useOwnTaps(content?: unknown): (event: MouseEvent) => void {
  const isTapped = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it begins anew with other content.
  useLayoutEffect(() => {
    isTapped.current = false;
  }, [content]);
  return (event) => {
    isTapped.current ||= event.detail < 2;
    if (isTapped.current) return;
    event.stopPropagation();
    event.preventDefault();
  };
}
