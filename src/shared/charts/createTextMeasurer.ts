import type { Font, MeasureText } from "./text.ts";

/**
 * If more texts than this are cached, the cache is cleared. Most of them belong to charts that are no longer
 * shown.
 */
const MAX_CACHED_TEXTS = 5000;

/** The returned function measures texts on a canvas, and caches their widths. */
export function createTextMeasurer(): MeasureText {
  const context = document.createElement("canvas").getContext("2d");
  const widths = new Map<string, Map<string, number>>();
  let cachedTexts = 0;
  // Users can set a letter spacing in their browser, which the canvas ignores. The default is "normal", which
  // counts as 0.
  const { fontSize, letterSpacing } = getComputedStyle(document.documentElement);
  const relativeSpacing = (Number.parseFloat(letterSpacing) || 0) / Number.parseFloat(fontSize);

  document.fonts.addEventListener("loadingdone", () => widths.clear());

  function measure(text: string, font: Font): number {
    if (!context) return text.length * font.size * 0.6;
    context.font = font.css;
    return context.measureText(text).width + text.length * relativeSpacing * font.size;
  }

  return (text, font) => {
    let widthsOfFont = widths.get(font.css);
    if (!widthsOfFont || cachedTexts > MAX_CACHED_TEXTS) {
      if (cachedTexts > MAX_CACHED_TEXTS) widths.clear();
      cachedTexts = 0;
      widthsOfFont = new Map();
      widths.set(font.css, widthsOfFont);
    }
    let width = widthsOfFont.get(text);
    if (width === undefined) {
      width = measure(text, font);
      widthsOfFont.set(text, width);
      cachedTexts++;
    }
    return width;
  };
}
