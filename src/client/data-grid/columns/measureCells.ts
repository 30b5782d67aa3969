import { FONT_SIZE } from "../sizes.ts";
import type { MeasureText } from "./columnWidths.ts";

const FIRST_PRINTED = 32;

/** Measures texts in the fonts in which grids draw them, as far as the browser has loaded these. */
export function measureCells(): MeasureText {
  const context = document.createElement("canvas").getContext("2d");
  const page = getComputedStyle(document.documentElement);
  const measureIn = (weight: string) => {
    const font = `${page.getPropertyValue(weight)} ${FONT_SIZE}px ${page.fontFamily}`;
    return measureByCharacter((text) => {
      if (!context) return text.length * FONT_SIZE;
      context.font = font;
      return context.measureText(text).width;
    });
  };
  const normal = measureIn("--weight-normal");
  const strong = measureIn("--weight-strong");
  return (text, weight) => (weight === "strong" ? strong(text) : normal(text));
}

/**
 * Adds up the widths of single characters: close enough for columns, and many times faster than
 * measuring each text. Most grids need few of them, each of which takes a while at first.
 */
export function measureByCharacter(measure: (text: string) => number): (text: string) => number {
  const latin = new Float64Array(127).fill(Number.NaN);
  const others = new Map<number, number>();
  const learn = (code: number) => {
    const width = code < FIRST_PRINTED ? 0 : measure(String.fromCharCode(code));
    if (code < latin.length) latin[code] = width;
    else others.set(code, width);
    return width;
  };
  const add = (text: string) => {
    let sum = 0;
    for (let index = 0; index < text.length; index++) {
      const code = text.charCodeAt(index);
      sum += latin[code] ?? others.get(code) ?? learn(code);
    }
    return sum;
  };
  return (text) => {
    const width = add(text);
    if (!Number.isNaN(width)) return width;
    for (const character of new Set(text)) {
      const code = character.charCodeAt(0);
      if (Number.isNaN(latin[code])) learn(code);
    }
    return add(text);
  };
}
