import type { GradientColor } from "./options.ts";

export type Color = string | GradientColor;

export const defaultColors = [
  "#5179D6",
  "#66CC66",
  "#EF2F41",
  "#FFC700",
  "#61BDF2",
  "#FF7900",
  "#7588DD",
  "#2F5E8C",
  "#07BACE",
  "#BAE55C",
  "#BA1871",
  "#EBEABA",
  "#BDE6FC",
  "#C7C7C7",
  "#52A832",
  "#ADA8FF",
  "#2FA675",
] as const;

const BLACK = "#000000";
const WHITE = "#FFFFFF";
const MIN_TEXT_CONTRAST = 4.5;
const MIN_SHAPE_CONTRAST = 1.3;

export interface Rgb {
  readonly red: number;
  readonly green: number;
  readonly blue: number;
}

const WHITE_RGB: Rgb = { red: 255, green: 255, blue: 255 };

/** The basic colour names of CSS. */
const namedColors = new Map([
  ["black", BLACK],
  ["white", WHITE],
  ["silver", "#C0C0C0"],
  ["gray", "#808080"],
  ["grey", "#808080"],
  ["maroon", "#800000"],
  ["red", "#FF0000"],
  ["orange", "#FFA500"],
  ["yellow", "#FFFF00"],
  ["olive", "#808000"],
  ["lime", "#00FF00"],
  ["green", "#008000"],
  ["aqua", "#00FFFF"],
  ["teal", "#008080"],
  ["blue", "#0000FF"],
  ["navy", "#000080"],
  ["fuchsia", "#FF00FF"],
  ["purple", "#800080"],
]);

/** Supports `#rgb` and `#rrggbb` (also without `#`), `rgb()`, `rgba()` and the basic names of CSS. */
export function parseColor(text: string): Rgb | undefined {
  const color = namedColors.get(text.toLowerCase()) ?? text;
  const hex = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(color)?.[1];
  if (hex) {
    const full = hex.length === 3 ? hex.replace(/./g, "$&$&") : hex;
    const value = Number.parseInt(full, 16);
    return { red: value >> 16, green: (value >> 8) & 255, blue: value & 255 };
  }
  const parts = /^rgba?\(\s*([\d.]+)[\s,]+([\d.]+)[\s,]+([\d.]+)/i.exec(color);
  return parts
    ? { red: Number(parts[1]), green: Number(parts[2]), blue: Number(parts[3]) }
    : undefined;
}

/**
 * Returns the darkest colour of a gradient, because the lighter ones only imitate reflected light. Plain
 * colours are returned unchanged.
 */
export function toSolidColor(color: Color): string {
  if (typeof color === "string") return color;
  const luminance = (one: string) => luminanceOf(parseColor(one) ?? { red: 0, green: 0, blue: 0 });
  const colors = color.stops.map(([, stop]) => stop);
  return colors.toSorted((one, other) => luminance(one) - luminance(other))[0] ?? BLACK;
}

export function withOpacity(color: string, opacity: number): string {
  const rgb = parseColor(color);
  return rgb ? `rgba(${rgb.red},${rgb.green},${rgb.blue},${opacity})` : color;
}

function luminanceOf({ red, green, blue }: Rgb): number {
  const channel = (value: number) => {
    const share = value / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * channel(red) + 0.7152 * channel(green) + 0.0722 * channel(blue);
}

/**
 * Returns the contrast ratio of the accessibility guidelines, from 1 (same colour) to 21 (black on white).
 */
export function contrastRatio(one: Rgb, other: Rgb): number {
  const [first, second] = [luminanceOf(one), luminanceOf(other)];
  return (Math.max(first, second) + 0.05) / (Math.min(first, second) + 0.05);
}

/** Returns white if it is readable on this background, otherwise black. */
export function getTextColorOn(background: string): string {
  const rgb = parseColor(background);
  return rgb && contrastRatio(rgb, WHITE_RGB) >= MIN_TEXT_CONTRAST ? WHITE : BLACK;
}

/** Whether a shape in this colour is hard to see on white. */
export function isPale(color: string): boolean {
  const rgb = parseColor(color);
  return rgb !== undefined && contrastRatio(rgb, WHITE_RGB) < MIN_SHAPE_CONTRAST;
}

/**
 * Returns the wanted colour if text in this colour is readable on the background, otherwise black or white.
 */
export function getReadableColor(preferredColor: string, background: string): string {
  const [text, behind] = [parseColor(preferredColor), parseColor(background)];
  if (!text || !behind) return preferredColor;
  return contrastRatio(text, behind) < MIN_TEXT_CONTRAST
    ? getTextColorOn(background)
    : preferredColor;
}

/** Returns a half-transparent background on which text in this colour is readable. */
export function getBackgroundForText(textColor: string): string {
  return getTextColorOn(textColor) === BLACK ? "rgba(0, 0, 0, .5)" : "rgba(255, 255, 255, .5)";
}
