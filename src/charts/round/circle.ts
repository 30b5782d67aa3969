import type { Position } from "../gestures.ts";
import { writePixel } from "../shapes.ts";

export interface Circle extends Position {
  readonly radius: number;
}

/** Part of a ring. Angles are degrees from the top, clockwise; it may run either way. */
export interface Sector {
  readonly inner: number;
  readonly outer: number;
  readonly from: number;
  readonly to: number;
  /** Both ends are half circles that reach out by half the ring's breadth. */
  readonly isRounded?: boolean;
}

export function pointAt({ x, y }: Position, radius: number, angle: number): Position {
  const radians = (angle * Math.PI) / 180;
  return { x: x + Math.sin(radians) * radius, y: y - Math.cos(radians) * radius };
}

/** The angle at which a place lies, from 0 to 360. */
export function angleOf(centre: Position, { x, y }: Position): number {
  const angle = (Math.atan2(x - centre.x, centre.y - y) * 180) / Math.PI;
  return angle < 0 ? angle + 360 : angle;
}

export function distance(one: Position, other: Position): number {
  return Math.hypot(one.x - other.x, one.y - other.y);
}

function write({ x, y }: Position): string {
  return `${writePixel(x)} ${writePixel(y)}`;
}

/** In two halves, as the two ends of a whole circle would be one place. */
function arc(centre: Position, radius: number, from: number, to: number): string {
  const size = `A${writePixel(radius)} ${writePixel(radius)} 0 0 ${to > from ? 1 : 0} `;
  const ends = [(from + to) / 2, to].map((angle) => write(pointAt(centre, radius, angle)));
  return ends.map((end) => size + end).join("");
}

export function drawSector(centre: Position, sector: Sector): string {
  const { inner, outer, from, to, isRounded } = sector;
  const start = `M${write(pointAt(centre, outer, from))}${arc(centre, outer, from, to)}`;
  if (inner <= 0) return `${start}L${write(centre)}z`;
  const half = writePixel((outer - inner) / 2);
  const turn = isRounded ? `A${half} ${half} 0 0 ${to > from ? 1 : 0} ` : "L";
  const back = `${turn}${write(pointAt(centre, inner, to))}${arc(centre, inner, to, from)}`;
  return `${start}${back}${isRounded ? turn + write(pointAt(centre, outer, from)) : ""}z`;
}
