import { isPale, toSolidColor } from "../../colors.ts";
import { formatPixel, type Shape } from "../../shapes.ts";
import { theme } from "../../theme.ts";
import type { PlacedSeries } from "../placeSeries.ts";
import { getPointColor, type Series } from "../series.ts";
import { getSymbolPath } from "./marker.ts";

const RADIUS = 5;
const MIN_RADIUS = 2;
/** If a series has more points than this, they are smaller, so that they cover each other less. */
const MAX_LARGE_POINTS = 200;
/** Browsers draw several short paths faster than a single long one. */
const MAX_POINTS_IN_PATH = 250;
/** The smallest radius of points with an outline, in pixels. */
const MIN_RADIUS_WITH_OUTLINE = 4;

export function getPointRadius(series: Series): number {
  const { radius } = series.options.marker ?? {};
  const crowding = Math.sqrt(Math.max(series.data.length / MAX_LARGE_POINTS, 1));
  return radius ?? Math.max(RADIUS / crowding, MIN_RADIUS);
}

/**
 * Splits the path of a symbol into its start, which depends on the position of the point, and the rest, which
 * is the same for all points.
 */
function splitSymbolPath(symbol: string, radius: number) {
  const path = getSymbolPath(symbol, -radius, -radius, radius * 2);
  const [start = "", x = 0, y = 0] = /^M(\S+) ([-\d.]+)/.exec(path) ?? [];
  return { x: Number(x), y: Number(y), rest: path.slice(start.length) };
}

/** Draws points without lines. Points of the same colour share paths. */
export function drawPoints(placed: PlacedSeries): Shape[] {
  const { series, mainPositions, valuePositions, isInverted } = placed;
  const { symbol = "circle", lineColor } = series.options.marker ?? {};
  const radius = getPointRadius(series);
  const outline = splitSymbolPath(symbol, radius);
  const starts = new Map<string, string[]>();
  for (let index = 0; index < valuePositions.length; index++) {
    const [one = Number.NaN, other = Number.NaN] = [mainPositions[index], valuePositions[index]];
    if (Number.isNaN(one + other)) continue;
    const [x, y] = isInverted ? [other, one] : [one, other];
    const color = toSolidColor(getPointColor(series, index));
    const start = `M${formatPixel(x + outline.x)} ${formatPixel(y + outline.y)}`;
    const alike = starts.get(color);
    if (alike) alike.push(start);
    else starts.set(color, [start]);
  }
  return Array.from(starts).flatMap(([fill, all]) => {
    const stroke = lineColor ?? (isPale(fill) ? theme.axisLine : theme.surface);
    const rim = radius >= MIN_RADIUS_WITH_OUTLINE ? { stroke, strokeWidth: 1 } : {};
    return Array.from({ length: Math.ceil(all.length / MAX_POINTS_IN_PATH) }, (_, part): Shape => {
      const some = all.slice(part * MAX_POINTS_IN_PATH, (part + 1) * MAX_POINTS_IN_PATH);
      return { kind: "path", d: some.join(outline.rest) + outline.rest, fill, ...rim };
    });
  });
}
