const USUAL_TEXT_PX = 16;

/** How much larger than usual the user wants text. What is measured in pixels grows along with it. */
export function readTextScale(): number {
  const { fontSize } = getComputedStyle(document.documentElement);
  return Math.max(1, Number.parseFloat(fontSize) / USUAL_TEXT_PX);
}
