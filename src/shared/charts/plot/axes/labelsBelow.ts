import type { AxisOptions } from "../../options.ts";
import { type Lettering, type TextLook, toRadians } from "../../shapes.ts";
import { type Font, lineHeight } from "../../text.ts";

/** Between the plot and the labels along it. */
export const LABEL_DISTANCE = 7;
/** From the middle of a line of text to its baseline, as a share of its size. */
const BASELINE = 0.36;

type LabelOptions = NonNullable<AxisOptions["labels"]>;

/** Pixels along an axis, and down from it, that a turned text takes. */
export function turnedSize(width: number, font: Font, rotation: number): readonly [number, number] {
  const height = lineHeight(font);
  const across = Math.abs(Math.cos(toRadians(rotation)));
  const down = Math.abs(Math.sin(toRadians(rotation)));
  return [width * across + height * down, width * down + height * across];
}

/** Pixels that labels stand lower than usual, as somebody placed their baseline. */
export function dropOf({ y }: LabelOptions = {}, { size }: Font): number {
  return y === undefined ? 0 : Math.max(y - LABEL_DISTANCE - size + 1, -LABEL_DISTANCE);
}

/** A turned text touches its tick with the end that lies higher. */
export function anchorBelow(rotation: number): TextLook["anchor"] {
  if (rotation === 0) return "middle";
  return rotation < 0 ? "end" : "start";
}

/** A label at `x` that hangs from `y`. */
export function letterBelow(
  text: string,
  x: number,
  y: number,
  font: Font,
  rotation = 0,
): Lettering {
  if (rotation === 0) return { text, x: Math.round(x * 10) / 10, y: y + font.size - 1 };
  const angle = toRadians(rotation);
  const middle = (font.size / 2) * Math.cos(angle);
  return {
    text,
    x: Math.round((x - font.size * BASELINE * Math.sin(angle)) * 10) / 10,
    y: Math.round((y + middle + font.size * BASELINE * Math.cos(angle)) * 10) / 10,
    rotation,
  };
}

/** A text around its middle. */
export function centredLetter(
  text: string,
  x: number,
  y: number,
  font: Font,
  rotation: number,
): Lettering {
  const angle = toRadians(rotation);
  const round = (value: number) => Math.round(value * 10) / 10;
  return {
    text,
    x: round(x - font.size * BASELINE * Math.sin(angle)),
    y: round(y + font.size * BASELINE * Math.cos(angle)),
    ...(rotation && { rotation }),
  };
}
