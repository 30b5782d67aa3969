import type { ChartInput } from "../scene.ts";
import type { Box } from "../shapes.ts";
import { type Font, getChartFont } from "../text.ts";

const BOLD = { fontWeight: "bold" };

/**
 * Returns the largest font in which the text fits into the width. The font is never smaller than
 * `sizes.least`, even if the text is then too wide.
 */
export function getFittingFont(
  input: ChartInput,
  text: string,
  width: number,
  sizes: { readonly least: number; readonly most: number },
): Font {
  const font = getChartFont(input, Math.max(sizes.most, sizes.least), BOLD);
  const needed = input.measure(text, font);
  if (needed <= width) return font;
  const size = Math.floor((font.size * width) / needed);
  return getChartFont(input, Math.max(size, sizes.least), BOLD);
}

export function moveBoxIntoChart(box: Box, { width, height }: ChartInput): Box {
  const left = Math.max(Math.min(box.left, width - box.width), 0);
  const top = Math.max(Math.min(box.top, height - box.height), 0);
  return { ...box, left, top };
}
