import type { AxisOptions } from "../../options.ts";
import { type PlacedText, type TextAppearance, toRadians } from "../../shapes.ts";
import { type Font, lineHeight } from "../../text.ts";

/** In pixels, between the plot and the labels of an axis. */
export const LABEL_DISTANCE = 7;
/** The distance from the middle of a text to its baseline, as a multiple of the font size. */
const BASELINE_DISTANCE = 0.36;

type LabelOptions = NonNullable<AxisOptions["labels"]>;

/** Returns the width and height of a rotated text in pixels. */
export function getRotatedSize(
  width: number,
  font: Font,
  rotation: number,
): readonly [number, number] {
  const height = lineHeight(font);
  const across = Math.abs(Math.cos(toRadians(rotation)));
  const down = Math.abs(Math.sin(toRadians(rotation)));
  return [width * across + height * down, width * down + height * across];
}

/** Returns by how many pixels the option `y` moves the labels down. */
export function getVerticalLabelOffset({ y }: LabelOptions = {}, { size }: Font): number {
  return y === undefined ? 0 : Math.max(y - LABEL_DISTANCE - size + 1, -LABEL_DISTANCE);
}

/** Returns the end of the text that is at its tick. If the text is rotated, this is its higher end. */
export function getRotatedTextAnchor(rotation: number): TextAppearance["anchor"] {
  if (rotation === 0) return "middle";
  return rotation < 0 ? "end" : "start";
}

/** Places a text under a horizontal axis. `x` is the position of its tick, `y` that of its upper edge. */
export function placeTextBelowAxis(
  text: string,
  x: number,
  y: number,
  font: Font,
  rotation = 0,
): PlacedText {
  if (rotation === 0) return { text, x: Math.round(x * 10) / 10, y: y + font.size - 1 };
  const angle = toRadians(rotation);
  const middle = (font.size / 2) * Math.cos(angle);
  return {
    text,
    x: Math.round((x - font.size * BASELINE_DISTANCE * Math.sin(angle)) * 10) / 10,
    y: Math.round((y + middle + font.size * BASELINE_DISTANCE * Math.cos(angle)) * 10) / 10,
    rotation,
  };
}

export function placeTextCentered(
  text: string,
  x: number,
  y: number,
  font: Font,
  rotation: number,
): PlacedText {
  const angle = toRadians(rotation);
  const round = (value: number) => Math.round(value * 10) / 10;
  return {
    text,
    x: round(x - font.size * BASELINE_DISTANCE * Math.sin(angle)),
    y: round(y + font.size * BASELINE_DISTANCE * Math.cos(angle)),
    ...(rotation && { rotation }),
  };
}
