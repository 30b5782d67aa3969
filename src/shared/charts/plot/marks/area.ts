import { type Color, toSolidColor, withOpacity } from "../../colors.ts";
import type { Shape } from "../../shapes.ts";
import type { PlacedSeries } from "../placeSeries.ts";
import { createPathsBetweenGaps, drawLine, formatRunCoordinates } from "./line.ts";

const PLAIN_OPACITY = 0.18;
const STACKED_OPACITY = 0.85;

function getAreaFill({ series, bases }: PlacedSeries): Color {
  const { fillColor, fillOpacity } = series.options;
  if (fillColor !== undefined) return fillColor;
  if (typeof series.color !== "string") return series.color;
  return withOpacity(
    toSolidColor(series.color),
    fillOpacity ?? (bases ? STACKED_OPACITY : PLAIN_OPACITY),
  );
}

/** Returns the lower edge of the area as a path, from its end back to its start. */
function getLowerEdgePath(placed: PlacedSeries, [first, last]: readonly [number, number]): string {
  const { mainPositions, base, bases, isInverted } = placed;
  if (bases) return `L${formatRunCoordinates(placed, bases, [first, last], true)}`;
  const [start, end] = [mainPositions[first] ?? 0, mainPositions[last] ?? 0];
  return isInverted ? `L${base} ${end} ${base} ${start}` : `L${end} ${base} ${start} ${base}`;
}

export function drawArea(placed: PlacedSeries): Shape[] {
  const traces = createPathsBetweenGaps(placed);
  const d = traces.map(({ path, run }) => `${path}${getLowerEdgePath(placed, run)}z`).join("");
  return d ? [{ kind: "path", d, fill: getAreaFill(placed) }, ...drawLine(placed, traces)] : [];
}
