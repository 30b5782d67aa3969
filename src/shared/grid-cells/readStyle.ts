/** Nothing in a style may load anything or run. */
const UNSAFE_VALUE = /(url|src|image|image-set)\(|expression|\\/i;

/** What could place or size something could also cover the page around it. */
const LOOKS = /^\s*(color|background|fill|stroke|opacity|font|text|border|white-space)\b/i;

/** Colours, fonts and the like of a server's style. The rest could do harm, or is no declaration. */
export function readStyle(given: string): string {
  return given
    .split(";")
    .map((declaration) => declaration.split(":", 2))
    .filter(([name = "", value]) => LOOKS.test(name) && value && !UNSAFE_VALUE.test(value))
    .map(([name, value]) => `${name}:${value};`)
    .join("");
}
