import type { ChartOptions, TextStyle } from "./options.ts";
import { theme } from "./theme.ts";

export interface Font {
  readonly size: number;
  /** The value for the CSS property `font`. */
  readonly css: string;
  readonly family: string;
  readonly weight: string;
}

/** Returns the width of a text in pixels. */
export type MeasureText = (text: string, font: Font) => number;

const ELLIPSIS = "…";
const LINE_HEIGHT = 1.3;
/** A shortened text keeps its last words if they need no more than this share of the width. */
const MAX_ENDING_SHARE = 0.6;

export function createFont(family: string, size: number, style: TextStyle = {}): Font {
  const requestedSize = Number.parseFloat(String(style.fontSize));
  const ownSize = requestedSize > 0 ? requestedSize : size;
  const weight = String(style.fontWeight ?? "normal");
  const ownFamily = style.fontFamily ?? family;
  return {
    size: ownSize,
    weight,
    family: ownFamily,
    css: `${weight} ${ownSize}px ${ownFamily}`,
  };
}

/** Returns the font of the chart in this size. `style` can override both the font and the size. */
export function getChartFont(
  { options }: { readonly options: ChartOptions },
  size: number,
  style?: TextStyle,
): Font {
  return createFont(options.chart?.style?.fontFamily ?? theme.fontFamily, size, style);
}

export function lineHeight(font: Font): number {
  return Math.ceil(font.size * LINE_HEIGHT);
}

/**
 * Shortens a text until it fits. Keeps `ending` if there is room, so that similar texts remain
 * distinguishable.
 */
export function shortenText(
  textOrNumber: string,
  width: number,
  font: Font,
  measure: MeasureText,
  ending = "",
): string {
  // Pages outside the client may pass numbers as the names of years or stores.
  const text = String(textOrNumber);
  if (measure(text, font) <= width) return text;
  if (ending && measure(ending, font) > width * MAX_ENDING_SHARE) {
    return shortenText(text, width, font, measure);
  }
  const end = ELLIPSIS + ending;
  let fitting = 0;
  let tooLong = text.length;
  while (tooLong - fitting > 1) {
    const middle = (fitting + tooLong) >> 1;
    if (measure(text.slice(0, middle).trimEnd() + end, font) <= width) fitting = middle;
    else tooLong = middle;
  }
  // If an emoji or a rare Japanese letter was cut in half, remove the rest of it, which would be drawn as a
  // question mark.
  const start = text.slice(0, fitting).replace(/\p{Surrogate}$/u, "");
  return start.trimEnd() + end;
}

/** Breaks a text between words into at most `maxLines` lines. The last line is shortened if necessary. */
export function wrapText(
  text: string,
  width: number,
  maxLines: number,
  font: Font,
  measure: MeasureText,
  ending = "",
): readonly string[] {
  if (maxLines <= 1 || measure(text, font) <= width) {
    return [shortenText(text, width, font, measure, ending)];
  }
  const words = String(text).split(" ");
  let wordCount = 1;
  while (
    wordCount < words.length &&
    measure(words.slice(0, wordCount + 1).join(" "), font) <= width
  )
    wordCount++;
  const line = shortenText(words.slice(0, wordCount).join(" "), width, font, measure);
  const rest = words.slice(wordCount).join(" ");
  return rest ? [line, ...wrapText(rest, width, maxLines - 1, font, measure, ending)] : [line];
}

export function toBold(font: Font): Font {
  return { ...font, weight: "bold", css: font.css.replace(font.weight, "bold") };
}
