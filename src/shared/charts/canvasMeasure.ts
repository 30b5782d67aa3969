import type { Font, MeasureText } from "./text.ts";

/** Texts of old charts are of no use to new ones. */
const MOST_TEXTS = 5000;

/** Measures texts on a canvas, each once. */
export function measureOnCanvas(): MeasureText {
  const context = document.createElement("canvas").getContext("2d");
  const widths = new Map<string, Map<string, number>>();
  let known = 0;
  // Readers may have told the browser to keep letters further apart. Mostly this is "normal".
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
    if (!ofFont || known > MOST_TEXTS) {
      if (known > MOST_TEXTS) widths.clear();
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
