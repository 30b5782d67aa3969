import type { ChartInput } from "../../scene.ts";
import { type Box, baselineForCenter, type PlacedText, type Shape } from "../../shapes.ts";
import { type Font, getChartFont, lineHeight, shortenText } from "../../text.ts";
import { theme } from "../../theme.ts";
import type { PieOrFunnelPart } from "./readPieOrFunnelParts.ts";

/** The label of a pie slice or a funnel section: its name and value, on one or two lines. */
export interface PartLabel {
  readonly lines: readonly string[];
  readonly width: number;
  readonly height: number;
}

export interface PlacedPartLabel {
  readonly part: PieOrFunnelPart;
  readonly lines: readonly string[];
  readonly box: Box;
}

export function getPartLabelFont(input: ChartInput): Font {
  return getChartFont(input, theme.textSize);
}

/**
 * Puts the name and value on one line if they fit. Otherwise, the value is below the name, and the name may
 * be shortened. A value is never shortened, because it would look like another value. If it doesn't fit, it
 * is left out.
 */
export function layOutPartLabel(
  { name, value }: PieOrFunnelPart,
  width: number,
  { measure }: ChartInput,
  font: Font,
): PartLabel {
  const fullText = [name, value].filter(Boolean).join(" - ");
  const below = measure(value, font) <= width ? value : "";
  const lines =
    measure(fullText, font) <= width
      ? [fullText]
      : [shortenText(name, width, font, measure), below].filter((line) => /[^…]/.test(line));
  return {
    lines,
    width: Math.max(...lines.map((line) => measure(line, font)), 0),
    height: lines.length * lineHeight(font),
  };
}

export function drawPartLabels(
  labels: readonly PlacedPartLabel[],
  font: Font,
  anchor: "start" | "end",
): Shape {
  const texts = labels.flatMap(({ lines, box }) =>
    lines.map((text, index): PlacedText => {
      const middle = box.top + (index + 0.5) * lineHeight(font);
      const x = anchor === "start" ? box.left : box.left + box.width;
      return { text, x, y: baselineForCenter(middle, font) };
    }),
  );
  return { kind: "texts", font, color: theme.textColor, anchor, texts };
}
