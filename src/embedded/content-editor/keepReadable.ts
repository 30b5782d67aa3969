import { contrastOf } from "../../shared/charts/colors.ts";

/** With less, nobody finds the words. A yellowish green, as in traffic lights, has more. */
const LEAST_CONTRAST = 1.5;

/** Of dark pages and cells, only the words come along, and what lies behind single ones. */
export function keepReadable(body: HTMLElement): void {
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
    // What lies on it may be transparent.
    paint("white");
    const behind = paint(findStyle(words, "backgroundColor") || "white");
    if (contrastOf(paint(findStyle(words, "color") || "black"), behind) >= LEAST_CONTRAST) continue;
    Object.assign(words.style, { color: "", backgroundColor: "" });
  }
}

function findStyle(words: HTMLElement, name: "color" | "backgroundColor"): string {
  const around = words.parentElement?.closest("span");
  return words.style[name] || (around ? findStyle(around, name) : "");
}
