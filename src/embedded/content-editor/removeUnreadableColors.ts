import { contrastRatio } from "../../shared/charts/colors.ts";

/**
 * Text with less contrast is nearly invisible. Colours that are meant to be read, such as a yellowish green
 * on white, have more.
 */
const MIN_CONTRAST = 1.5;

/**
 * Removes colours that would make pasted text invisible. From a dark page or table cell, browsers copy the
 * light colour of the text, but not the dark background.
 */
export function removeUnreadableColors(body: HTMLElement): void {
  const context = document.createElement("canvas").getContext("2d", { willReadFrequently: true });
  if (!context) return;
  const readPaintedColor = (color: string) => {
    context.fillStyle = color;
    context.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data;
    return { red, green, blue };
  };
  const coloured = 'span:is([style*="color"], [style*="background"])';
  for (const span of body.querySelectorAll<HTMLElement>(coloured)) {
    // The background may be transparent, so paint it on white.
    readPaintedColor("white");
    const background = readPaintedColor(findInheritedStyle(span, "backgroundColor") || "white");
    if (
      contrastRatio(readPaintedColor(findInheritedStyle(span, "color") || "black"), background) >=
      MIN_CONTRAST
    )
      continue;
    Object.assign(span.style, { color: "", backgroundColor: "" });
  }
}

function findInheritedStyle(span: HTMLElement, name: "color" | "backgroundColor"): string {
  const parentSpan = span.parentElement?.closest("span");
  return span.style[name] || (parentSpan ? findInheritedStyle(parentSpan, name) : "");
}
