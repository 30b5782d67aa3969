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
/** A shortened text keeps its ending if the ending needs no more than this share of the width. */
const LONGEST_ENDING = 0.6;

export function fontOf(family: string, size: number, style: TextStyle = {}): Font {
  const given = Number.parseFloat(String(style.fontSize));
  const ownSize = given > 0 ? given : size;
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
export function fontFor(
  { options }: { readonly options: ChartOptions },
  size: number,
  style?: TextStyle,
): Font {
  return fontOf(options.chart?.style?.fontFamily ?? theme.family, size, style);
}

export function lineHeight(font: Font): number {
  return Math.ceil(font.size * LINE_HEIGHT);
}

/**
 * Shortens a text until it fits. Keeps `ending` if there is room, so that similar texts remain
 * distinguishable.
 */
export function shorten(
  given: string,
  width: number,
  font: Font,
  measure: MeasureText,
  ending = "",
): string {
  // Pages outside the client may pass numbers as the names of years or stores.
  const text = String(given);
  if (measure(text, font) <= width) return text;
  if (ending && measure(ending, font) > width * LONGEST_ENDING) {
    return shorten(text, width, font, measure);
  }
  const end = ELLIPSIS + ending;
  let fitting = 0;
  let tooLong = text.length;
  while (tooLong - fitting > 1) {
    const middle = (fitting + tooLong) >> 1;
    if (measure(text.slice(0, middle).trimEnd() + end, font) <= width) fitting = middle;
    else tooLong = middle;
  }
  // Remove half of an emoji or a rare Japanese letter, which would be drawn as a question mark.
  const start = text.slice(0, fitting).replace(/\p{Surrogate}$/u, "");
  return start.trimEnd() + end;
}

/** Breaks a text between words into at most `maxLines` lines. The last line is shortened if necessary. */
export function wrap(
  text: string,
  width: number,
  lines: number,
  font: Font,
  measure: MeasureText,
  ending = "",
): readonly string[] {
  if (lines <= 1 || measure(text, font) <= width) {
    return [shorten(text, width, font, measure, ending)];
  }
  const words = String(text).split(" ");
  let taken = 1;
  while (taken < words.length && measure(words.slice(0, taken + 1).join(" "), font) <= width)
    taken++;
  const line = shorten(words.slice(0, taken).join(" "), width, font, measure);
  const rest = words.slice(taken).join(" ");
  return rest ? [line, ...wrap(rest, width, lines - 1, font, measure, ending)] : [line];
}

export function toBold(font: Font): Font {
  return { ...font, weight: "bold", css: font.css.replace(font.weight, "bold") };
}
