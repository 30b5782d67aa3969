import type { KeyboardEvent } from "react";

/** Enter leads to the next field of a form while that is empty, as some phones have it. Else it sends the form. */
export function leadOn(event: KeyboardEvent<HTMLElement>): void {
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
