import type { MouseEvent } from "react";

/**
 * For a field whose figure is replaced rather than changed. The press that leads there selects all of it, as
 * Tab does: else 500 beside a 1 would make 1,500. The next one puts the cursor where it is.
 */
export function selectOnArrival(event: MouseEvent<HTMLInputElement>): void {
  const { button, currentTarget } = event;
  if (button !== 0 || currentTarget === document.activeElement) return;
  event.preventDefault();
  currentTarget.focus();
  currentTarget.select();
}
