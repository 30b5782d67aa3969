import type { ChartInput, Scene } from "./scene.ts";
import { baselineForCenter } from "./shapes.ts";
import { getChartFont, lineHeight, wrapText } from "./text.ts";
import { theme } from "./theme.ts";

const MAX_LINES = 5;

/**
 * Returns a scene that shows only the title of the chart, such as "No data". Returns undefined if the options
 * contain no title.
 */
export function composeTitleMessage(input: ChartInput): Scene | undefined {
  const { width, height, measure, options } = input;
  const { text, style } = options.title ?? {};
  if (!text) return undefined;
  const font = getChartFont(input, theme.titleSize, style);
  const lines = wrapText(text, width * 0.9, MAX_LINES, font, measure);
  const top = height / 2 - ((lines.length - 1) * lineHeight(font)) / 2;
  const texts = lines.map((line, index) => ({
    text: line,
    x: width / 2,
    y: baselineForCenter(top + index * lineHeight(font), font),
  }));
  const color = style?.color ?? theme.textColor;
  return {
    shapes: [{ kind: "texts", font, color, anchor: "middle", texts }],
    findTarget: () => undefined,
  };
}
