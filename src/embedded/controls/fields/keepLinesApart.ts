import type { ClipboardEvent, DragEvent } from "react";

type Brought = ClipboardEvent<HTMLInputElement> | DragEvent<HTMLInputElement>;

/**
 * For a field that takes one figure. Browsers put blanks between the lines that are pasted or dropped, which
 * would make 12,500 of the cells 12 and 500. Tabs tell that they are several.
 */
export function keepLinesApart(event: Brought): void {
  const data = "dataTransfer" in event ? event.dataTransfer : event.clipboardData;
  const text = data.getData("text/plain").trim();
  if (!/[\r\n]/.test(text)) return;
  event.preventDefault();
  event.currentTarget.focus();
  // Unlike a new value, this can be undone.
  document.execCommand("insertText", false, text.replace(/[\r\n]+/g, "\t"));
}
