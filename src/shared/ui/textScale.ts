const USUAL_TEXT_PX = 16;

/** The size of text that the user has set in the browser, in pixels. */
export function readRemPx(): number {
  return Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
}

/** How much larger than usual the user wants text. What is measured in pixels grows along with it. */
export function readTextScale(): number {
  return Math.max(1, readRemPx() / USUAL_TEXT_PX);
}

/** Browsers may have been told to show no text smaller or closer than their user can read. */
export function readTextStyle(sizePx: number) {
  const probe = document.createElement("span");
  probe.style.fontSize = `${sizePx}px`;
  document.documentElement.append(probe);
  const { fontSize, letterSpacing } = getComputedStyle(probe);
  probe.remove();
  return {
    size: Number.parseFloat(fontSize),
    // Mostly "normal".
    letterSpacing: Number.parseFloat(letterSpacing) || 0,
  };
}
