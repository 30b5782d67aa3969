/** Values that could load a file or run a script. */
const UNSAFE_VALUE = /(url|src|image|image-set)\(|expression|\\/i;

/** The properties that the server can set. With a position or size, an element could cover the host page. */
const SAFE_PROPERTIES =
  /^\s*(color|background|fill|stroke|opacity|font|text|border|white-space)\b/i;

/**
 * Removes all declarations from a server's style that could do harm. Keeps colours, fonts, borders and the
 * like.
 */
export function sanitizeStyle(style: string): string {
  return style
    .split(";")
    .map((declaration) => declaration.split(":", 2))
    .filter(
      ([name = "", value]) => SAFE_PROPERTIES.test(name) && value && !UNSAFE_VALUE.test(value),
    )
    .map(([name, value]) => `${name}:${value};`)
    .join("");
}
