import type { Font, MeasureText } from "./text.ts";

/**
 * With more texts than this, the cache is cleared. Most of its texts belong to charts that are no longer
 * shown.
 */
const MAX_CACHED_TEXTS = 5000;

/** The returned function measures texts on a canvas, and caches their widths. */
export function measureOnCanvas(): MeasureText {
  const context = document.createElement("canvas").getContext("2d");
  const widths = new Map<string, Map<string, number>>();
  let known = 0;
  // Users can increase the letter spacing in their browser. The default is "normal", which counts as 0.
  const { fontSize, letterSpacing } = getComputedStyle(document.documentElement);
  const spacing = (Number.parseFloat(letterSpacing) || 0) / Number.parseFloat(fontSize);

  document.fonts.addEventListener("loadingdone", () => widths.clear());

  function measure(text: string, font: Font): number {
    if (!context) return text.length * font.size * 0.6;
    context.font = font.css;
    return context.measureText(text).width + text.length * spacing * font.size;
  }

  return (text, font) => {
    let ofFont = widths.get(font.css);
    if (!ofFont || known > MAX_CACHED_TEXTS) {
      if (known > MAX_CACHED_TEXTS) widths.clear();
      known = 0;
      ofFont = new Map();
      widths.set(font.css, ofFont);
    }
    let width = ofFont.get(text);
    if (width === undefined) {
      width = measure(text, font);
      ofFont.set(text, width);
      known++;
    }
    return width;
  };
}
