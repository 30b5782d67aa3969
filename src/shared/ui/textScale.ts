const DEFAULT_TEXT_PX = 16;

/** Returns the text size that the user has set in the browser. */
export function getRootFontSizePx(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
}

/**
 * Returns 1 for the default text size, or 1.5 if the user has enlarged text by half. Lengths in pixels should
 * grow by the same factor.
 */
export function getTextScale(): number {
  return Math.max(1, getRootFontSizePx() / DEFAULT_TEXT_PX);
}

/**
 * Returns the size and letter spacing that text of `sizePx` really gets, because users can set minimum values
 * in their browser.
 */
export function getEffectiveTextStyle(sizePx: number): { size: number; letterSpacing: number } {
  const probe = document.createElement("span");
  probe.style.fontSize = `${sizePx}px`;
  document.documentElement.append(probe);
  const { fontSize, letterSpacing } = getComputedStyle(probe);
  probe.remove();
  return {
    size: Number.parseFloat(fontSize),
    // The default is "normal", which `parseFloat` turns into NaN.
    letterSpacing: Number.parseFloat(letterSpacing) || 0,
  };
}
