import type { ClipboardEvent, DragEvent } from "react";

type PasteOrDropEvent = ClipboardEvent<HTMLInputElement> | DragEvent<HTMLInputElement>;

/**
 * For fields that contain one number. If the user pastes or drops several lines, browsers put spaces between
 * them, so that the cells 12 and 500 would become 12,500. This inserts tabs instead, which can't be part of a
 * number.
 */
export function replaceLineBreaksWithTabs(event: PasteOrDropEvent): void {
  const data = "dataTransfer" in event ? event.dataTransfer : event.clipboardData;
  const text = data.getData("text/plain").trim();
  if (!/[\r\n]/.test(text)) return;
  event.preventDefault();
  event.currentTarget.focus();
  // Unlike a change of `value`, the user can undo this.
  document.execCommand("insertText", false, text.replace(/[\r\n]+/g, "\t"));
}
