import { getDecimalSign } from "../../text/pageTexts.ts";

/** The keypad writes the sign of the keyboard's country, which may part thousands on this page. */
export function writeDecimalSign(
  event: Pick<KeyboardEvent, "code" | "key" | "preventDefault">,
): void {
  const sign = getDecimalSign();
  if (event.code !== "NumpadDecimal" || !/^[.,]$/.test(event.key) || event.key === sign) return;
  event.preventDefault();
  document.execCommand("insertText", false, sign);
}
