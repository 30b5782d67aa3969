import type { ChartInput, Scene } from "./scene.ts";
import { centredBaseline } from "./shapes.ts";
import { fontFor, lineHeight, wrap } from "./text.ts";
import { theme } from "./theme.ts";

const MAX_LINES = 5;

/**
 * Returns a scene that shows only the title of the chart, for example "No data". Returns undefined if there
 * is no title.
 */
export function composeMessage(input: ChartInput): Scene | undefined {
  const { width, height, measure, options } = input;
  const { text, style } = options.title ?? {};
  if (!text) return undefined;
  const font = fontFor(input, theme.titleSize, style);
  const lines = wrap(text, width * 0.9, MAX_LINES, font, measure);
  const top = height / 2 - ((lines.length - 1) * lineHeight(font)) / 2;
  const texts = lines.map((line, index) => ({
    text: line,
    x: width / 2,
    y: centredBaseline(top + index * lineHeight(font), font),
  }));
  const color = style?.color ?? theme.ink;
  return {
    shapes: [{ kind: "texts", font, color, anchor: "middle", texts }],
    find: () => undefined,
  };
}
