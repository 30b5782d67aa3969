const USUAL_TEXT_PX = 16;

/** Returns the text size that the user has set in the browser, in pixels. */
export function readRemPx(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
}

/**
 * Returns how much larger than usual the user wants text. Lengths in pixels should grow by the same factor.
 */
export function readTextScale(): number {
  return Math.max(1, readRemPx() / USUAL_TEXT_PX);
}

/**
 * Returns the size and letter spacing that a text really gets. Users can set minimum values in their browser.
 */
export function readTextStyle(sizePx: number) {
  const probe = document.createElement("span");
  probe.style.fontSize = `${sizePx}px`;
  document.documentElement.append(probe);
  const { fontSize, letterSpacing } = getComputedStyle(probe);
  probe.remove();
  return {
    size: Number.parseFloat(fontSize),
    // Usually "normal".
    letterSpacing: Number.parseFloat(letterSpacing) || 0,
  };
}
