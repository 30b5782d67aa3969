import type { Range } from "../range.ts";
import { bottom } from "../shapes.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import type { PlacedValueAxis } from "./axes/placeAxes.ts";
import type { PlotLayout } from "./layOutPlot.ts";
import type { Series } from "./series.ts";

/**
 * Long lists of members are drawn in blocks of a hundred. Only the visible blocks are drawn. Otherwise,
 * scrolling would be slow.
 */
const MEMBERS_PER_BLOCK = 100;
/** The number of members that are also drawn before and after a block, because lines lead to them. */
const MEMBERS_BESIDE = 2;

/** Converts values of an axis into pixels of the chart, and back. */
export interface AxisScaling {
  readonly start: number;
  readonly factor: number;
  /**
   * Converts a pixel into a value. The result is exact at both ends of the axis, so that a selection up to
   * the edge includes the first or last day.
   */
  readonly valueAt: (pixel: number) => number;
}

export function valueToPixel({ start, factor }: AxisScaling, value: number): number {
  return start + value * factor;
}

function makeScaling(
  from: number,
  to: number,
  { min, max }: Range,
  isReversed: boolean,
): AxisScaling {
  const [first, last] = isReversed ? [to, from] : [from, to];
  const factor = (last - first) / (max - min);
  const valueAt = (pixel: number) => {
    const share = (pixel - first) / (last - first);
    return min * (1 - share) + max * share;
  };
  return { start: first - min * factor, factor, valueAt };
}

export function getMainAxisScaling({
  plot,
  isInverted,
  mainAxis,
  mainAxisOptions,
}: PlotLayout): AxisScaling {
  const isReversed = mainAxisOptions.reversed === true;
  return isInverted
    ? makeScaling(plot.top, bottom(plot), mainAxis.range, isReversed)
    : makeScaling(plot.left, plot.left + plot.width, mainAxis.range, isReversed);
}

export function getValueAxisScaling(
  { plot, isInverted }: PlotLayout,
  axis: PlacedValueAxis,
): AxisScaling {
  const isReversed = axis.options.reversed === true;
  return isInverted
    ? makeScaling(plot.left, plot.left + plot.width, axis, isReversed)
    : makeScaling(bottom(plot), plot.top, axis, isReversed);
}

/** A series with the positions of its points on the main axis and on the value axis, in pixels. */
export interface PlacedSeries {
  readonly series: Series;
  readonly isInverted: boolean;
  readonly mainPositions: readonly number[];
  readonly valuePositions: readonly number[];
  /**
   * Where columns and areas start. Stacked series have `bases`, with one value for each point. All others
   * have the same `base` for all points.
   */
  readonly bases: readonly number[] | undefined;
  readonly base: number;
  /** Whether the axis starts above zero, so that columns are cut off. */
  readonly isCutOff: boolean;
  /** The width of a point along the main axis, in pixels. */
  readonly pointWidth: number;
}

/** Calculates the pixels without calling `valueToPixel`, because thousands of calls would be slow. */
function valuesToPixels(values: readonly number[], { start, factor }: AxisScaling): number[] {
  const pixels = new Array<number>(values.length);
  for (let index = 0; index < values.length; index++) {
    pixels[index] = start + (values[index] ?? Number.NaN) * factor;
  }
  return pixels;
}

/**
 * Replaces the values of distant members by NaN, so that they are not drawn. Changes the drawn part only
 * every hundred members. Otherwise, the dashes of a line would move while the user scrolls.
 */
function hideDistantMembers(
  values: readonly number[],
  { xs }: Series,
  { visibleMembers }: MainAxis,
): readonly number[] {
  if (!visibleMembers) return values;
  const first =
    Math.floor(visibleMembers.min / MEMBERS_PER_BLOCK) * MEMBERS_PER_BLOCK - MEMBERS_BESIDE;
  const last =
    Math.ceil(visibleMembers.max / MEMBERS_PER_BLOCK) * MEMBERS_PER_BLOCK + MEMBERS_BESIDE;
  return values.map((value, index) => {
    const x = xs[index] ?? Number.NaN;
    return x >= first && x <= last ? value : Number.NaN;
  });
}

/** Cuts off columns at the ends of their axis. */
function clampToAxis(
  pixels: readonly number[],
  { start, factor }: AxisScaling,
  { min, max }: Range,
): readonly number[] {
  const [one, other] = [start + min * factor, start + max * factor];
  const [low, high] = [Math.min(one, other), Math.max(one, other)];
  return pixels.map((pixel) => Math.min(Math.max(pixel, low), high));
}

/**
 * Returns the value at which columns and areas start: the option `threshold`, or the nearest end of the axis.
 * If this option is null, columns start at zero, and areas at the start of the axis.
 */
function findBaseValue({ min, max }: Range, { options: { threshold = 0 }, type }: Series): number {
  if (threshold === null && type.startsAtZero !== "always") return min;
  return Math.min(Math.max(threshold ?? 0, min), max);
}

export function placeSeries(layout: PlotLayout): PlacedSeries[] {
  const mainAxisScaling = getMainAxisScaling(layout);
  const valueAxes = layout.valueAxes.map((axis) => ({
    axis,
    scaling: getValueAxisScaling(layout, axis),
  }));
  return layout.series.flatMap((series) => {
    const valueAxis = valueAxes[series.yAxis];
    if (!series.visible || !valueAxis) return [];
    const { valueRanges, xs, ys } = series;
    const toPositions = (values: readonly number[]) => {
      const pixels = valuesToPixels(values, valueAxis.scaling);
      return series.type.hasColumns
        ? clampToAxis(pixels, valueAxis.scaling, valueAxis.axis)
        : pixels;
    };
    return {
      series,
      isInverted: layout.isInverted,
      mainPositions: valuesToPixels(xs, mainAxisScaling),
      valuePositions: toPositions(
        hideDistantMembers(valueRanges?.to ?? ys, series, layout.mainAxis),
      ),
      bases: valueRanges && toPositions(valueRanges.from),
      base: valueToPixel(valueAxis.scaling, findBaseValue(valueAxis.axis, series)),
      isCutOff: valueAxis.axis.min > 0,
      pointWidth: Math.abs(mainAxisScaling.factor) * layout.mainAxis.pointRange,
    };
  });
}

export function isMainPositionVisible(
  { plot, isInverted }: PlotLayout,
  mainPosition = Number.NaN,
): boolean {
  const start = isInverted ? plot.top : plot.left;
  const length = isInverted ? plot.height : plot.width;
  return mainPosition >= start - 1 && mainPosition <= start + length + 1;
}
