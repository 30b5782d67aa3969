import type { KeyboardEvent } from "react";

/**
 * When the user presses Enter and the next field of the form is empty, moves the focus there, as some phones
 * do. Otherwise, Enter submits the form.
 */
export function focusNextEmptyField(event: KeyboardEvent<HTMLElement>): void {
  const { key, target } = event;
  if (key !== "Enter" || !(target instanceof HTMLInputElement)) return;
  const fields =
    target.form?.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>(".text-field-input") ??
    [];
  const next = [...fields].find((_, index) => fields[index - 1] === target);
  if (next?.value !== "") return;
  event.preventDefault();
  next.focus();
}
