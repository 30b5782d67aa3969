import { isPointRecord, type PointOptions } from "../../options.ts";
import type { Box } from "../../shapes.ts";
import type { PlotLayout } from "../layOutPlot.ts";
import { getMainAxisScaling, type PlacedSeries, valueToPixel } from "../placeSeries.ts";
import { type PointRanges, toNumberOrNaN } from "../series.ts";

/** In pixels. If a block has at least this size, there is a gap of one pixel after it. */
const MIN_SIZE_WITH_GAP = 4;

/**
 * Rounds the ends of a block to whole pixels. Otherwise, there would be pale lines between neighbouring
 * blocks.
 */
function roundToPixels(one: number, other: number): readonly [start: number, length: number] {
  const [start, end] = [Math.round(Math.min(one, other)), Math.round(Math.max(one, other))];
  const length = end - start;
  return [start, length >= MIN_SIZE_WITH_GAP ? length - 1 : Math.max(length, 1)];
}

/** Returns undefined for blocks without a start or an end. */
export function getBlockBoxes(placed: PlacedSeries, layout: PlotLayout): (Box | undefined)[] {
  const { series, valuePositions, bases, isInverted } = placed;
  const { from = [], to = [] } = series.mainRanges ?? {};
  const along = getMainAxisScaling(layout);
  return Array.from(valuePositions, (end, index) => {
    const mainEnds = [
      valueToPixel(along, from[index] ?? Number.NaN),
      valueToPixel(along, to[index] ?? Number.NaN),
    ];
    const valueEnds = [bases?.[index] ?? Number.NaN, end];
    const [x, y] = isInverted ? [valueEnds, mainEnds] : [mainEnds, valueEnds];
    if ([...x, ...y].some(Number.isNaN)) return undefined;
    const [left, width] = roundToPixels(x[0] ?? 0, x[1] ?? 0);
    const [top, height] = roundToPixels(y[0] ?? 0, y[1] ?? 0);
    return { left, top, width, height };
  });
}

/** Blocks are rectangles with a start and an end on both axes. `xs` and `ys` are their centres. */
export function readBlockPoints(data: readonly PointOptions[]) {
  const read = (name: "xmin" | "xmax" | "ymin" | "ymax") =>
    data.map((point) => toNumberOrNaN(isPointRecord(point) ? point[name] : undefined));
  const mainRanges = { from: read("xmin"), to: read("xmax") };
  const valueRanges = { from: read("ymin"), to: read("ymax") };
  const middles = ({ from, to }: PointRanges) =>
    from.map((start, index) => (start + (to[index] ?? Number.NaN)) / 2);
  return { xs: middles(mainRanges), ys: middles(valueRanges), mainRanges, valueRanges };
}
