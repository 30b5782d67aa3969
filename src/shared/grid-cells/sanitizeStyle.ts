/** Values that could load or run something. */
const UNSAFE_VALUE = /(url|src|image|image-set)\(|expression|\\/i;

/**
 * Only properties that change the look of an element. If the server could position or size it, it might cover
 * the surrounding page.
 */
const SAFE_PROPERTIES =
  /^\s*(color|background|fill|stroke|opacity|font|text|border|white-space)\b/i;

/**
 * Returns only the colours, fonts and similar declarations of a style from the server, because others may do
 * harm.
 */
export function sanitizeStyle(given: string): string {
  return given
    .split(";")
    .map((declaration) => declaration.split(":", 2))
    .filter(
      ([name = "", value]) => SAFE_PROPERTIES.test(name) && value && !UNSAFE_VALUE.test(value),
    )
    .map(([name, value]) => `${name}:${value};`)
    .join("");
}
