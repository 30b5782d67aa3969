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

export interface Lettering {
  readonly text: string;
  readonly x: number;
  /** The text's baseline. */
  readonly y: number;
  readonly rotation?: number;
}

export interface TextLook {
  readonly font: Font;
  readonly color: string;
  readonly anchor: "start" | "middle" | "end";
  /** A soft edge in this colour that sets the texts off from what lies below. */
  readonly halo?: string;
}

/** A line, if it has a width: only then its path is worked out. */
export function strokePath(write: () => string, stroke: string, strokeWidth: number): Shape[] {
  return strokeWidth > 0 ? [{ kind: "path", d: write(), stroke, strokeWidth }] : [];
}

/** Texts that look alike. */
interface TextsShape extends TextLook {
  readonly kind: "texts";
  readonly texts: readonly Lettering[];
}

/** Shapes of which only what lies in the frame is seen. */
interface FrameShape {
  readonly kind: "frame";
  readonly frame: Box;
  readonly shapes: readonly Shape[];
}

/** What a chart consists of once everything has its place. */
export type Shape = PathShape | TextsShape | FrameShape;

/** Hairlines are sharp when they lie on the middle of a pixel. */
export function crisp(position: number): number {
  return Math.round(position - 0.5) + 0.5;
}

/** Where the baseline of a text lies that is centred at `y`. */
export function centredBaseline(y: number, font: Font): number {
  return Math.round((y + font.size * 0.36) * 10) / 10;
}

/** What has been written, by tenths of pixels: charts name the same ones again and again. */
const writtenPixels = new Array<string | undefined>(20_000);

/** Writes a pixel with at most one decimal. */
export function writePixel(pixel: number): string {
  const tenths = Math.round(pixel * 10);
  if (!(tenths >= 0 && tenths < writtenPixels.length)) return String(tenths / 10);
  writtenPixels[tenths] ??= String(tenths / 10);
  return writtenPixels[tenths];
}

export function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180;
}

/** Where a place of the chart lies on a plane that is turned around its corner by so many degrees. */
export function onTurnedPlane({ x, y }: Position, degrees: number): Position {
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

/** The path around a box. */
export function outlineOf({ left, top, width, height }: Box): string {
  return `M${left} ${top}h${width}v${height}h${-width}z`;
}

/** Boxes that only touch do not overlap. */
export function overlap(one: Box, other: Box): boolean {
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
