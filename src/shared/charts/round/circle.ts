import type { Position } from "../gestures.ts";
import { toRadians, writePixel } from "../shapes.ts";

export interface Circle extends Position {
  readonly radius: number;
}

/** Part of a ring. Angles are degrees from the top, clockwise; it may run either way. */
export interface Sector {
  readonly inner: number;
  readonly outer: number;
  readonly from: number;
  readonly to: number;
  /** It ends in a half circle, whose tip lies at `to`. */
  readonly isRounded?: boolean;
}

export function pointAt({ x, y }: Position, radius: number, angle: number): Position {
  const radians = toRadians(angle);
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

/** How far to go so that a round end does not reach beyond its angle. */
function angleBeforeTip({ inner, outer, from, to }: Sector): number {
  if (outer <= 0) return to;
  const tip = ((outer - inner) / (outer + inner)) * (180 / Math.PI);
  return to > from ? Math.max(to - tip, from) : Math.min(to + tip, from);
}

export function drawSector(centre: Position, sector: Sector): string {
  const { inner, outer, from, isRounded } = sector;
  const to = isRounded ? angleBeforeTip(sector) : sector.to;
  const rim = `M${write(pointAt(centre, outer, from))}${arc(centre, outer, from, to)}`;
  const isWhole = Math.abs(to - from) >= 360;
  if (inner <= 0) return isWhole ? `${rim}z` : `${rim}L${write(centre)}z`;
  const half = writePixel((outer - inner) / 2);
  const turn = isRounded ? `A${half} ${half} 0 0 ${sector.to > from ? 1 : 0} ` : "L";
  // The two rims of a whole ring are not joined, or a border would cross it.
  const inwards = isWhole && !isRounded ? "M" : turn;
  return `${rim}${inwards}${write(pointAt(centre, inner, to))}${arc(centre, inner, to, from)}z`;
}
