import type { Color } from "./colors.ts";
import type { Position } from "./gestures.ts";
import type { Font } from "./text.ts";

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

interface Paint {
  readonly fill?: Color;
  readonly stroke?: Color;
  readonly strokeWidth?: number;
  readonly dash?: string;
  readonly opacity?: number;
}

interface PathShape extends Paint {
  readonly kind: "path";
  readonly d: string;
  readonly lineJoin?: "round";
}

export interface PlacedText {
  readonly text: string;
  readonly x: number;
  /** The baseline of the text. */
  readonly y: number;
  readonly rotation?: number;
}

export interface TextAppearance {
  readonly font: Font;
  readonly color: string;
  readonly anchor: "start" | "middle" | "end";
  /** The colour of an outline that makes the texts readable on top of other shapes. */
  readonly halo?: string;
}

/** Returns no shape if the width is 0. `getPath` is then not called. */
export function createStrokedPath(
  getPath: () => string,
  stroke: string,
  strokeWidth: number,
): Shape[] {
  return strokeWidth > 0 ? [{ kind: "path", d: getPath(), stroke, strokeWidth }] : [];
}

/** Texts with the same font and colour. */
interface TextsShape extends TextAppearance {
  readonly kind: "texts";
  readonly texts: readonly PlacedText[];
}

/** Shapes that are clipped at the edges of a frame. */
interface FrameShape {
  readonly kind: "frame";
  readonly frame: Box;
  readonly shapes: readonly Shape[];
}

/** Plain data from which `Painter` creates SVG elements. */
export type Shape = PathShape | TextsShape | FrameShape;

/** Returns the middle of the nearest pixel. Elsewhere, a thin line would be blurred. */
export function snapToPixel(position: number): number {
  return Math.round(position - 0.5) + 0.5;
}

/** Returns the baseline of a text whose middle is at `y`. */
export function baselineForCenter(y: number, font: Font): number {
  return Math.round((y + font.size * 0.36) * 10) / 10;
}

/**
 * Caches the results of `formatPixel`, by tenths of a pixel, because charts need the same numbers very often.
 */
const formattedPixels = new Array<string | undefined>(20_000);

/** Returns a text with at most one decimal, such as "12.5". */
export function formatPixel(pixel: number): string {
  const tenths = Math.round(pixel * 10);
  if (!(tenths >= 0 && tenths < formattedPixels.length)) return String(tenths / 10);
  formattedPixels[tenths] ??= String(tenths / 10);
  return formattedPixels[tenths];
}

export function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

/** Converts a position into a coordinate system that is rotated around the chart's top left corner. */
export function rotatePosition({ x, y }: Position, degrees: number): Position {
  const angle = toRadians(degrees);
  return {
    x: x * Math.cos(angle) + y * Math.sin(angle),
    y: y * Math.cos(angle) - x * Math.sin(angle),
  };
}

export function right(box: Box): number {
  return box.left + box.width;
}

export function bottom(box: Box): number {
  return box.top + box.height;
}

export function boxPath({ left, top, width, height }: Box): string {
  return `M${left} ${top}h${width}v${height}h${-width}z`;
}

/** Boxes that only touch don't overlap. */
export function overlaps(one: Box, other: Box): boolean {
  return (
    one.left < other.left + other.width &&
    other.left < one.left + one.width &&
    one.top < other.top + other.height &&
    other.top < one.top + one.height
  );
}

export function contains(box: Box, x: number, y: number): boolean {
  return x >= box.left && x <= right(box) && y >= box.top && y <= bottom(box);
}
