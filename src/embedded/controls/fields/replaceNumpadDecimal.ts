import { getDecimalSign } from "../../text/pageTexts.ts";

type Press = Pick<KeyboardEvent, "code" | "key" | "preventDefault">;

/**
 * Returns the character to insert for a key. The decimal key of a numeric keypad depends on the keyboard's
 * country, but must always insert the decimal separator of this page.
 */
export function typedCharacterOf({ code, key }: Press): string {
  return code === "NumpadDecimal" && /^[.,]$/.test(key) ? getDecimalSign() : key;
}

export function replaceNumpadDecimal(event: Press): void {
  const sign = typedCharacterOf(event);
  if (sign === event.key) return;
  event.preventDefault();
  document.execCommand("insertText", false, sign);
}
