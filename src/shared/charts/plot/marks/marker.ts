import type { Color } from "../../colors.ts";
import { isPointRecord } from "../../options.ts";
import type { Shape } from "../../shapes.ts";
import type { PlacedSeries } from "../placeSeries.ts";
import type { Series } from "../series.ts";
import { findRunsWithoutGaps } from "./line.ts";

const RADIUS = 4;

/** Each function returns an SVG path. `x` and `y` are the top left corner of the square around the symbol. */
const symbols = new Map<string, (x: number, y: number, size: number) => string>([
  [
    "circle",
    (x, y, size) => {
      const radius = size / 2;
      return `M${x} ${y + radius}a${radius} ${radius} 0 1 1 ${size} 0a${radius} ${radius} 0 1 1 ${-size} 0z`;
    },
  ],
  ["square", (x, y, size) => `M${x} ${y}h${size}v${size}h${-size}z`],
  [
    "diamond",
    (x, y, size) =>
      `M${x + size / 2} ${y}l${size / 2} ${size / 2}l${-size / 2} ${size / 2}l${-size / 2} ${-size / 2}z`,
  ],
  ["triangle", (x, y, size) => `M${x + size / 2} ${y}l${size / 2} ${size}h${-size}z`],
  ["triangledown", (x, y, size) => `M${x} ${y}h${size}l${-size / 2} ${size}z`],
  ["rectangle", (x, y, size) => `M${x} ${y + size / 4}h${size}v${(size * 10) / 16}h${-size}z`],
]);

export function getSymbolPath(symbol: string, x: number, y: number, size: number): string {
  return (symbols.get(symbol) ?? symbols.get("circle"))?.(x, y, size) ?? "";
}

/** Returns 0 if the series has no markers. */
export function getMarkerRadius({ options: { marker } }: Series): number {
  return marker?.enabled ? (marker.radius ?? RADIUS) : 0;
}

/**
 * Returns the points without a neighbour. No line leads to them, so they would be invisible without a marker.
 */
function findSinglePoints(placed: PlacedSeries): readonly number[] {
  return findRunsWithoutGaps(placed).flatMap(([first, last]) => (first === last ? [first] : []));
}

function findMarkedPoints(placed: PlacedSeries): readonly number[] {
  const { enabled } = placed.series.options.marker ?? {};
  if (!enabled) return findSinglePoints(placed);
  return Array.from(placed.valuePositions.keys()).filter(
    (index) => !Number.isNaN(placed.valuePositions[index]),
  );
}

export function drawMarkers(placed: PlacedSeries): Shape[] {
  const { series, mainPositions, valuePositions, isInverted } = placed;
  const { symbol = "circle", radius = RADIUS, fillColor } = series.options.marker ?? {};
  const paths = new Map<Color, string>();
  for (const index of findMarkedPoints(placed)) {
    const point = series.data[index];
    const own = isPointRecord(point) ? point.color : undefined;
    const [x = 0, y = 0] = isInverted
      ? [valuePositions[index], mainPositions[index]]
      : [mainPositions[index], valuePositions[index]];
    const color = own ?? fillColor ?? series.color;
    const [left, top] = [Math.round((x - radius) * 10) / 10, Math.round((y - radius) * 10) / 10];
    paths.set(color, (paths.get(color) ?? "") + getSymbolPath(symbol, left, top, radius * 2));
  }
  const rim = {
    stroke: series.options.marker?.lineColor ?? "#ffffff",
    strokeWidth: series.options.marker?.lineWidth ?? 1,
  };
  return [...paths].map(([fill, d]) => ({ kind: "path", d, fill, ...rim }));
}
