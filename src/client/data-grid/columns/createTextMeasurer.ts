import { readTextStyle } from "../../../shared/ui/textScale.ts";
import { FONT_SIZE } from "../sizes.ts";
import type { MeasureText } from "./columnWidths.ts";

const FIRST_PRINTED = 32;
/**
 * The widths of characters with codes below this number are in an array, because they are the most frequent.
 */
const LATIN = 128;
const UNKNOWN = -1;

/** Returns a function that measures texts in the fonts of grids. Call it again when a font has loaded. */
export function createTextMeasurer(): MeasureText {
  const page = getComputedStyle(document.documentElement);
  const { size, letterSpacing } = readTextStyle(FONT_SIZE);
  const measureIn = (weight: string) => {
    // Each font has its own context, because changing the font takes longer than measuring.
    const context = document.createElement("canvas").getContext("2d");
    if (!context) return ({ length }: string) => length * size;
    context.font = `${page.getPropertyValue(weight)} ${size}px ${page.fontFamily}`;
    return measureByCharacter((text) => context.measureText(text).width + letterSpacing);
  };
  const normal = measureIn("--weight-normal");
  const strong = measureIn("--weight-strong");
  return (text, weight) => (weight === "strong" ? strong(text) : normal(text));
}

/**
 * Returns a function that adds up the widths of single characters. This is accurate enough for columns, and
 * many times faster than measuring whole texts.
 */
export function measureByCharacter(measure: (text: string) => number): (text: string) => number {
  const latin = new Float64Array(LATIN).fill(UNKNOWN);
  const others = new Map<number, number>();
  const find = (code: number) => {
    const known = others.get(code);
    if (known !== undefined) return known;
    const width = code < FIRST_PRINTED ? 0 : measure(String.fromCharCode(code));
    if (code < LATIN) latin[code] = width;
    else others.set(code, width);
    return width;
  };
  return (text) => {
    let sum = 0;
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index);
      const width = latin[code] ?? UNKNOWN;
      sum += width === UNKNOWN ? find(code) : width;
    }
    return sum;
  };
}
