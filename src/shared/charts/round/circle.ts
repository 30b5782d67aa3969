import type { Position } from "../gestures.ts";
import { formatPixel, toRadians } from "../shapes.ts";

export interface Circle extends Position {
  readonly radius: number;
}

/**
 * A part of a ring. Angles are in degrees, clockwise from the top. If `to` is smaller than `from`, the sector
 * is drawn counterclockwise.
 */
export interface Sector {
  readonly inner: number;
  readonly outer: number;
  readonly from: number;
  readonly to: number;
  /**
   * Whether the sector ends in a half circle instead of a straight line. The half circle doesn't extend
   * beyond `to`.
   */
  readonly isRounded?: boolean;
}

export function getPointOnCircle({ x, y }: Position, radius: number, angle: number): Position {
  const radians = toRadians(angle);
  return { x: x + Math.sin(radians) * radius, y: y - Math.cos(radians) * radius };
}

/** Returns the angle in degrees, clockwise from the top: 0 to 360. */
export function getAngle(center: Position, { x, y }: Position): number {
  const angle = (Math.atan2(x - center.x, center.y - y) * 180) / Math.PI;
  return angle < 0 ? angle + 360 : angle;
}

export function getDistance(one: Position, other: Position): number {
  return Math.hypot(one.x - other.x, one.y - other.y);
}

function formatPosition({ x, y }: Position): string {
  return `${formatPixel(x)} ${formatPixel(y)}`;
}

/**
 * The arc consists of two halves. SVG can't draw a full circle as one arc, because its start and end would be
 * the same point.
 */
function getArcPath(center: Position, radius: number, from: number, to: number): string {
  const size = `A${formatPixel(radius)} ${formatPixel(radius)} 0 0 ${to > from ? 1 : 0} `;
  const ends = [(from + to) / 2, to].map((angle) =>
    formatPosition(getPointOnCircle(center, radius, angle)),
  );
  return ends.map((end) => size + end).join("");
}

/**
 * Returns the angle at which the half circle at the end of a rounded sector starts. It must start early
 * enough to end at `to`.
 */
function getAngleBeforeTip({ inner, outer, from, to }: Sector): number {
  if (outer <= 0) return to;
  const tip = ((outer - inner) / (outer + inner)) * (180 / Math.PI);
  return to > from ? Math.max(to - tip, from) : Math.min(to + tip, from);
}

export function getSectorPath(center: Position, sector: Sector): string {
  const { inner, outer, from, isRounded } = sector;
  const to = isRounded ? getAngleBeforeTip(sector) : sector.to;
  const outerArc = `M${formatPosition(getPointOnCircle(center, outer, from))}${getArcPath(center, outer, from, to)}`;
  const isWhole = Math.abs(to - from) >= 360;
  if (inner <= 0) return isWhole ? `${outerArc}z` : `${outerArc}L${formatPosition(center)}z`;
  const half = formatPixel((outer - inner) / 2);
  const turn = isRounded ? `A${half} ${half} 0 0 ${sector.to > from ? 1 : 0} ` : "L";
  // Don't connect the outer and the inner circle of a full ring. Otherwise, its border would contain a line
  // across the ring.
  const inwards = isWhole && !isRounded ? "M" : turn;
  return `${outerArc}${inwards}${formatPosition(getPointOnCircle(center, inner, to))}${getArcPath(center, inner, to, from)}z`;
}
