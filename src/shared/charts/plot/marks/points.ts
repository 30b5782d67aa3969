import { isPale, solid } from "../../colors.ts";
import { look } from "../../look.ts";
import { type Shape, writePixel } from "../../shapes.ts";
import type { PlacedSeries } from "../place.ts";
import { pointColor, type Series } from "../series.ts";
import { symbolPath } from "./marker.ts";

const RADIUS = 5;
const LEAST_RADIUS = 2;
/** More points than this become smaller, so that those below others can still be made out. */
const MOST_LARGE = 200;
/** Browsers take longer for one long path than for several short ones. */
const MOST_IN_PATH = 250;
/** Smaller points have no room for a rim. */
const LEAST_WITH_RIM = 4;

export function pointRadius(series: Series): number {
  const { radius } = series.options.marker ?? {};
  const crowding = Math.sqrt(Math.max(series.data.length / MOST_LARGE, 1));
  return radius ?? Math.max(RADIUS / crowding, LEAST_RADIUS);
}

/** A symbol that starts at its point: how far aside, and what is then drawn, alike for all. */
function outlineOf(symbol: string, radius: number) {
  const path = symbolPath(symbol, -radius, -radius, radius * 2);
  const [start = "", x = 0, y = 0] = /^M(\S+) ([-\d.]+)/.exec(path) ?? [];
  return { x: Number(x), y: Number(y), rest: path.slice(start.length) };
}

/** Points that no line joins. Those of one colour share paths. */
export function drawPoints(placed: PlacedSeries): Shape[] {
  const { series, along, across, isInverted } = placed;
  const { symbol = "circle", lineColor } = series.options.marker ?? {};
  const radius = pointRadius(series);
  const outline = outlineOf(symbol, radius);
  const starts = new Map<string, string[]>();
  for (let index = 0; index < across.length; index++) {
    const [one = Number.NaN, other = Number.NaN] = [along[index], across[index]];
    if (Number.isNaN(one + other)) continue;
    const [x, y] = isInverted ? [other, one] : [one, other];
    const color = solid(pointColor(series, index));
    const start = `M${writePixel(x + outline.x)} ${writePixel(y + outline.y)}`;
    const alike = starts.get(color);
    if (alike) alike.push(start);
    else starts.set(color, [start]);
  }
  return Array.from(starts).flatMap(([fill, all]) => {
    const stroke = lineColor ?? (isPale(fill) ? look.axisLine : look.surface);
    const rim = radius >= LEAST_WITH_RIM ? { stroke, strokeWidth: 1 } : {};
    return Array.from({ length: Math.ceil(all.length / MOST_IN_PATH) }, (_, part): Shape => {
      const some = all.slice(part * MOST_IN_PATH, (part + 1) * MOST_IN_PATH);
      return { kind: "path", d: some.join(outline.rest) + outline.rest, fill, ...rim };
    });
  });
}
