import { solid } from "../../colors.ts";
import type { Shape } from "../../shapes.ts";
import type { PlacedSeries } from "../place.ts";
import { pointColor } from "../series.ts";
import { symbolPath } from "./marker.ts";

const RADIUS = 5;
const LEAST_RADIUS = 2;
/** More points than this become smaller, so that those below others can still be made out. */
const MOST_LARGE = 200;
/** Smaller points have no room for a rim. */
const LEAST_WITH_RIM = 4;

export function pointRadius({ series }: PlacedSeries): number {
  const { radius } = series.options.marker ?? {};
  const crowding = Math.sqrt(Math.max(series.data.length / MOST_LARGE, 1));
  return radius ?? Math.max(RADIUS / crowding, LEAST_RADIUS);
}

/** Points that no line joins. All of one colour are one path. */
export function drawPoints(placed: PlacedSeries): Shape[] {
  const { series, along, across, isInverted } = placed;
  const { symbol = "circle", lineColor = "#ffffff" } = series.options.marker ?? {};
  const radius = pointRadius(placed);
  const paths = new Map<string, string>();
  for (let index = 0; index < across.length; index++) {
    const [one = Number.NaN, other = Number.NaN] = [along[index], across[index]];
    if (Number.isNaN(one + other)) continue;
    const [x, y] = isInverted ? [other, one] : [one, other];
    const color = solid(pointColor(series, index));
    const [left, top] = [Math.round((x - radius) * 10) / 10, Math.round((y - radius) * 10) / 10];
    paths.set(color, (paths.get(color) ?? "") + symbolPath(symbol, left, top, radius * 2));
  }
  const rim = radius >= LEAST_WITH_RIM ? { stroke: lineColor, strokeWidth: 1 } : {};
  return Array.from(paths, ([fill, d]) => ({ kind: "path", d, fill, ...rim }));
}
