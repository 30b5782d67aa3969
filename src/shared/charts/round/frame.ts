import { look } from "../look.ts";
import type { ChartInput } from "../scene.ts";
import type { Box } from "../shapes.ts";
import { type Font, fontOf } from "../text.ts";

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

/** Moves a box so that it lies in a chart of this size. */
export function keepInside(box: Box, { width, height }: ChartInput): Box {
  const left = Math.max(Math.min(box.left, width - box.width), 0);
  const top = Math.max(Math.min(box.top, height - box.height), 0);
  return { ...box, left, top };
}
