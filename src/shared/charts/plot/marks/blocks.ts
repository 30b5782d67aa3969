import { isPointRecord, type PointOptions } from "../../options.ts";
import type { Box } from "../../shapes.ts";
import type { Layout } from "../layout.ts";
import { mainScaling, type PlacedSeries, valueToPixel } from "../place.ts";
import { type PointRanges, toValue } from "../series.ts";

/** In pixels. Larger blocks leave a gap to the next one. */
const MIN_SIZE_WITH_GAP = 4;

/**
 * Rounds the ends of a block to whole pixels. Otherwise, there would be pale lines between neighbouring
 * blocks.
 */
function stretch(one: number, other: number): readonly [start: number, length: number] {
  const [start, end] = [Math.round(Math.min(one, other)), Math.round(Math.max(one, other))];
  const length = end - start;
  return [start, length >= MIN_SIZE_WITH_GAP ? length - 1 : Math.max(length, 1)];
}

/** Returns undefined for blocks without a start or an end. */
export function blockBoxes(placed: PlacedSeries, layout: Layout): (Box | undefined)[] {
  const { series, across, bases, isInverted } = placed;
  const { from = [], to = [] } = series.sides ?? {};
  const along = mainScaling(layout);
  return Array.from(across, (end, index) => {
    const sides = [
      valueToPixel(along, from[index] ?? Number.NaN),
      valueToPixel(along, to[index] ?? Number.NaN),
    ];
    const ends = [bases?.[index] ?? Number.NaN, end];
    const [x, y] = isInverted ? [ends, sides] : [sides, ends];
    if ([...x, ...y].some(Number.isNaN)) return undefined;
    const [left, width] = stretch(x[0] ?? 0, x[1] ?? 0);
    const [top, height] = stretch(y[0] ?? 0, y[1] ?? 0);
    return { left, top, width, height };
  });
}

/** Blocks have a start and an end on both axes. `xs` and `ys` are their centres. */
export function readBlocks(data: readonly PointOptions[]) {
  const read = (name: "xmin" | "xmax" | "ymin" | "ymax") =>
    data.map((point) => toValue(isPointRecord(point) ? point[name] : undefined));
  const sides = { from: read("xmin"), to: read("xmax") };
  const stack = { from: read("ymin"), to: read("ymax") };
  const middles = ({ from, to }: PointRanges) =>
    from.map((start, index) => (start + (to[index] ?? Number.NaN)) / 2);
  return { xs: middles(sides), ys: middles(stack), sides, stack };
}
