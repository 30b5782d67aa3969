import { look } from "../look.ts";
import type { ChartInput } from "../scene.ts";
import { type Box, centredBaseline, type Shape } from "../shapes.ts";
import { type Font, fontOf, lineHeight, wrap } from "../text.ts";

const MESSAGE_LINES = 5;

/** The chart's letters in one size. */
export function fontFor({ options }: ChartInput, size: number, fontWeight = "normal"): Font {
  return fontOf(options.chart?.style?.fontFamily ?? look.family, size, { fontWeight });
}

/** The largest letters, up to a size, with which a text keeps to a width. */
export function fittingFont(
  input: ChartInput,
  text: string,
  width: number,
  sizes: { readonly least: number; readonly most: number },
): Font {
  const font = fontFor(input, Math.max(sizes.most, sizes.least), "bold");
  const needed = input.measure(text, font);
  if (needed <= width) return font;
  const size = Math.floor((font.size * width) / needed);
  return fontFor(input, Math.max(size, sizes.least), "bold");
}

/** A title takes the place of a chart that has nothing to show. */
export function drawMessage(input: ChartInput, text: string): Shape[] {
  const { width, height, measure, options } = input;
  const font = fontOf(fontFor(input, 0).family, look.titleSize, options.title?.style);
  const lines = wrap(text, width * 0.9, MESSAGE_LINES, font, measure);
  const top = height / 2 - ((lines.length - 1) * lineHeight(font)) / 2;
  const texts = lines.map((line, index) => ({
    text: line,
    x: width / 2,
    y: centredBaseline(top + index * lineHeight(font), font),
  }));
  const color = options.title?.style?.color ?? look.ink;
  return [{ kind: "texts", font, color, anchor: "middle", texts }];
}

/** Moves a box so that it lies in a chart of this size. */
export function keepInside(box: Box, { width, height }: ChartInput): Box {
  const left = Math.max(Math.min(box.left, width - box.width), 0);
  const top = Math.max(Math.min(box.top, height - box.height), 0);
  return { ...box, left, top };
}
