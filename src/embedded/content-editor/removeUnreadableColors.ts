import { contrastOf } from "../../shared/charts/colors.ts";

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
  const paint = (color: string) => {
    context.fillStyle = color;
    context.fillRect(0, 0, 1, 1);
    const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data;
    return { red, green, blue };
  };
  const coloured = 'span:is([style*="color"], [style*="background"])';
  for (const words of body.querySelectorAll<HTMLElement>(coloured)) {
    // The background may be transparent, so paint it on white.
    paint("white");
    const behind = paint(findInheritedStyle(words, "backgroundColor") || "white");
    if (contrastOf(paint(findInheritedStyle(words, "color") || "black"), behind) >= MIN_CONTRAST)
      continue;
    Object.assign(words.style, { color: "", backgroundColor: "" });
  }
}

function findInheritedStyle(words: HTMLElement, name: "color" | "backgroundColor"): string {
  const around = words.parentElement?.closest("span");
  return words.style[name] || (around ? findInheritedStyle(around, name) : "");
}
