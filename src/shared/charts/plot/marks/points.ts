import { isPale, solid } from "../../colors.ts";
import { look } from "../../look.ts";
import { type Shape, writePixel } from "../../shapes.ts";
import type { PlacedSeries } from "../place.ts";
import { pointColor, type Series } from "../series.ts";
import { symbolPath } from "./marker.ts";

const RADIUS = 5;
const LEAST_RADIUS = 2;
/** If there are more points than this, they are smaller, so that they cover each other less. */
const MOST_LARGE = 200;
/** Browsers draw several short paths faster than a long one. */
const MOST_IN_PATH = 250;
/** The smallest radius of points with an outline, in pixels. */
const LEAST_WITH_RIM = 4;

export function pointRadius(series: Series): number {
  const { radius } = series.options.marker ?? {};
  const crowding = Math.sqrt(Math.max(series.data.length / MOST_LARGE, 1));
  return radius ?? Math.max(RADIUS / crowding, LEAST_RADIUS);
}

/**
 * Splits the path of a symbol. The start depends on the position of the point, the rest is the same for all
 * points.
 */
function outlineOf(symbol: string, radius: number) {
  const path = symbolPath(symbol, -radius, -radius, radius * 2);
  const [start = "", x = 0, y = 0] = /^M(\S+) ([-\d.]+)/.exec(path) ?? [];
  return { x: Number(x), y: Number(y), rest: path.slice(start.length) };
}

/** Draws points without lines. Points of the same colour share paths. */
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
