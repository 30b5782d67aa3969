import { getDecimalSign } from "../../text/pageTexts.ts";

type Press = Pick<KeyboardEvent, "code" | "key" | "preventDefault">;

/** The keypad writes the sign of the keyboard's country, which may part thousands on this page. */
export function readSign({ code, key }: Press): string {
  return code === "NumpadDecimal" && /^[.,]$/.test(key) ? getDecimalSign() : key;
}

export function writeDecimalSign(event: Press): void {
  const sign = readSign(event);
  if (sign === event.key) return;
  event.preventDefault();
  document.execCommand("insertText", false, sign);
}
