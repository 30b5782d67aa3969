/** Nothing in a style may load anything or run. */
const UNSAFE_VALUE = /(url|src|image|image-set)\(|expression|\\/i;

/** The declarations of a server's style, without those that are none or that could do harm. */
export function readStyle(given: string): string {
  return given
    .split(";")
    .map((declaration) => declaration.split(":", 2))
    .filter(([name, value]) => name?.trim() && value && !UNSAFE_VALUE.test(value))
    .map(([name, value]) => `${name}:${value};`)
    .join("");
}
