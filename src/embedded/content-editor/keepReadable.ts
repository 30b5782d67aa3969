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
  // Browsers put such a one around words that have no look of their own.
  const plain = body.querySelector<HTMLElement>('span[style*="inline !important"]');
  const ground = plain?.style.backgroundColor;
  const coloured = 'span:is([style*="color"], [style*="background"])';
  for (const words of body.querySelectorAll<HTMLElement>(coloured)) {
    const paper = paint("white");
    const behind = paint(findStyle(words, "backgroundColor") || "white");
    const letters = paint(findStyle(words, "color") || "black");
    // To the outermost words, browsers write the look of the whole page, with this among it. Safari writes a
    // value that it can't read itself.
    const isOfPage = words.matches('[style*="orphans"]');
    const isDarkPage = isOfPage && contrastOf(paper, behind) >= LEAST_CONTRAST;
    const isReadable = !isDarkPage && contrastOf(letters, behind) >= LEAST_CONTRAST;
    if (!isReadable) words.style.color = "";
    const isGround = isOfPage && words.style.backgroundColor === ground;
    if (!isReadable || isGround) words.style.backgroundColor = "";
    // The words between them would stand out.
    if (isOfPage) Object.assign(words.style, { fontFamily: "", fontSize: "" });
  }
}

function findStyle(words: HTMLElement, name: "color" | "backgroundColor"): string {
  const around = words.parentElement?.closest("span");
  return words.style[name] || (around ? findStyle(around, name) : "");
}
