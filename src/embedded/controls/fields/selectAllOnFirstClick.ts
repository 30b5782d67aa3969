import type { MouseEvent } from "react";

/**
 * For fields whose number is usually replaced. The first click selects the whole number, as Tab does.
 * Otherwise, typing 500 beside a 1 would give 1,500. The second click places the cursor.
 */
export function selectAllOnFirstClick(event: MouseEvent<HTMLInputElement>): void {
  const { button, currentTarget } = event;
  if (button !== 0 || currentTarget === document.activeElement) return;
  event.preventDefault();
  currentTarget.focus();
  currentTarget.select();
}
