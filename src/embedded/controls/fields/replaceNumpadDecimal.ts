import { getDecimalSeparator } from "../../text/pageTexts.ts";

type Press = Pick<KeyboardEvent, "code" | "key" | "preventDefault">;

/**
 * Returns the character to insert for a key. The decimal key of a numeric keypad depends on the keyboard's
 * country, but must always insert the decimal separator of this page.
 */
export function getTypedCharacter({ code, key }: Press): string {
  return code === "NumpadDecimal" && /^[.,]$/.test(key) ? getDecimalSeparator() : key;
}

export function replaceNumpadDecimal(event: Press): void {
  const character = getTypedCharacter(event);
  if (character === event.key) return;
  event.preventDefault();
  document.execCommand("insertText", false, character);
}
