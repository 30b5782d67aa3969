import { getEffectiveTextStyle } from "../../../shared/ui/textScale.ts";
import { FONT_SIZE } from "../sizes.ts";
import type { MeasureText } from "./columnWidths.ts";

const FIRST_PRINTABLE_CODE = 32;
/**
 * The widths of characters with codes below this number are in an array, because they are the most frequent.
 */
const FREQUENT_CODES = 128;
const NOT_MEASURED = -1;

/** Returns a function that measures texts in the fonts of grids. Call it again when a font has loaded. */
export function createTextMeasurer(): MeasureText {
  const page = getComputedStyle(document.documentElement);
  const { size, letterSpacing } = getEffectiveTextStyle(FONT_SIZE);
  const measureIn = (weight: string) => {
    // Each font has its own context, because changing the font takes longer than measuring.
    const context = document.createElement("canvas").getContext("2d");
    if (!context) return ({ length }: string) => length * size;
    context.font = `${page.getPropertyValue(weight)} ${size}px ${page.fontFamily}`;
    return createCharacterMeasurer((text) => context.measureText(text).width + letterSpacing);
  };
  const normal = measureIn("--weight-normal");
  const strong = measureIn("--weight-strong");
  return (text, weight) => (weight === "strong" ? strong(text) : normal(text));
}

/**
 * Returns a function that adds up the widths of single characters. This is accurate enough for columns, and
 * many times faster than measuring whole texts.
 */
export function createCharacterMeasurer(
  measure: (text: string) => number,
): (text: string) => number {
  const frequentWidths = new Float64Array(FREQUENT_CODES).fill(NOT_MEASURED);
  const otherWidths = new Map<number, number>();
  const measureCode = (code: number) => {
    const known = otherWidths.get(code);
    if (known !== undefined) return known;
    const width = code < FIRST_PRINTABLE_CODE ? 0 : measure(String.fromCharCode(code));
    if (code < FREQUENT_CODES) frequentWidths[code] = width;
    else otherWidths.set(code, width);
    return width;
  };
  return (text) => {
    let sum = 0;
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index);
      const width = frequentWidths[code] ?? NOT_MEASURED;
      sum += width === NOT_MEASURED ? measureCode(code) : width;
    }
    return sum;
  };
}
