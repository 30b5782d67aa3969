import { look } from "../../look.ts";
import type { ChartInput } from "../../scene.ts";
import { type Box, centredBaseline, type Lettering, type Shape } from "../../shapes.ts";
import { type Font, fontFor, lineHeight, shorten } from "../../text.ts";
import type { Part } from "./read.ts";

/** A part's name and value, in one line or in two. */
export interface PartLabel {
  readonly lines: readonly string[];
  readonly width: number;
  readonly height: number;
}

export interface PlacedPartLabel {
  readonly part: Part;
  readonly lines: readonly string[];
  readonly box: Box;
}

export function labelFont(input: ChartInput): Font {
  return fontFor(input, look.textSize);
}

/**
 * Sets a label in a width: in one line if it fits, else the value below a name as long as it can be. A
 * value without its end would be another one, and is left out, as is a name of which nothing stays.
 */
export function setLabel(
  { name, value }: Part,
  width: number,
  { measure }: ChartInput,
  font: Font,
): PartLabel {
  const whole = [name, value].filter(Boolean).join(" - ");
  const below = measure(value, font) <= width ? value : "";
  const lines =
    measure(whole, font) <= width
      ? [whole]
      : [shorten(name, width, font, measure), below].filter((line) => /[^…]/.test(line));
  return {
    lines,
    width: Math.max(...lines.map((line) => measure(line, font)), 0),
    height: lines.length * lineHeight(font),
  };
}

export function drawLabels(
  labels: readonly PlacedPartLabel[],
  font: Font,
  anchor: "start" | "end",
): Shape {
  const texts = labels.flatMap(({ lines, box }) =>
    lines.map((text, index): Lettering => {
      const middle = box.top + (index + 0.5) * lineHeight(font);
      const x = anchor === "start" ? box.left : box.left + box.width;
      return { text, x, y: centredBaseline(middle, font) };
    }),
  );
  return { kind: "texts", font, color: look.ink, anchor, texts };
}
