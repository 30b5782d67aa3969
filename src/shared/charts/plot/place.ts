import type { Range } from "../range.ts";
import { bottom } from "../shapes.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import type { PlacedValueAxis } from "./axes/placeAxes.ts";
import type { Layout } from "./layout.ts";
import type { Series } from "./series.ts";

/**
 * Long lists of members are drawn in blocks of a hundred. Only the visible blocks are drawn. Otherwise,
 * scrolling would be slow.
 */
const MEMBERS_AT_A_TIME = 100;
/** The number of members that are also drawn on each side of a block, because lines lead to them. */
const MEMBERS_BESIDE = 2;

/** Converts values of an axis into pixels of the chart, and back. */
export interface Scaling {
  readonly start: number;
  readonly factor: number;
  /** Exact at both ends of the axis, so that a selection up to the edge includes the first or last day. */
  readonly valueAt: (pixel: number) => number;
}

export function valueToPixel({ start, factor }: Scaling, value: number): number {
  return start + value * factor;
}

function makeScaling(from: number, to: number, { min, max }: Range, isReversed: boolean): Scaling {
  const [first, last] = isReversed ? [to, from] : [from, to];
  const factor = (last - first) / (max - min);
  const valueAt = (pixel: number) => {
    const share = (pixel - first) / (last - first);
    return min * (1 - share) + max * share;
  };
  return { start: first - min * factor, factor, valueAt };
}

export function mainScaling({ plot, isInverted, main, mainOptions }: Layout): Scaling {
  const isReversed = mainOptions.reversed === true;
  return isInverted
    ? makeScaling(plot.top, bottom(plot), main.range, isReversed)
    : makeScaling(plot.left, plot.left + plot.width, main.range, isReversed);
}

export function valueScaling({ plot, isInverted }: Layout, axis: PlacedValueAxis): Scaling {
  const isReversed = axis.options.reversed === true;
  return isInverted
    ? makeScaling(plot.left, plot.left + plot.width, axis, isReversed)
    : makeScaling(bottom(plot), plot.top, axis, isReversed);
}

/** A series with the positions of its points on the main axis and on the value axis, in pixels. */
export interface PlacedSeries {
  readonly series: Series;
  readonly isInverted: boolean;
  readonly along: readonly number[];
  readonly across: readonly number[];
  /**
   * Where columns and areas start. Stacked series have `bases`, with one value for each point. All others
   * have the same `base` for all points.
   */
  readonly bases: readonly number[] | undefined;
  readonly base: number;
  /** Whether the axis starts above zero, so that columns are cut off. */
  readonly isCut: boolean;
  /** The width of a point along the main axis, in pixels. */
  readonly slot: number;
}

/** Calculates the pixels without calling `valueToPixel`, because thousands of calls would be slow. */
function valuesToPixels(values: readonly number[], { start, factor }: Scaling): number[] {
  const pixels = new Array<number>(values.length);
  for (let index = 0; index < values.length; index++) {
    pixels[index] = start + (values[index] ?? Number.NaN) * factor;
  }
  return pixels;
}

/**
 * Replaces the values of distant members by NaN, so that they are not drawn. The drawn part changes only
 * every hundred members. Otherwise, the dashes of a line would move while the user scrolls.
 */
function onlyNearWindow(
  values: readonly number[],
  { xs }: Series,
  { window }: MainAxis,
): readonly number[] {
  if (!window) return values;
  const first = Math.floor(window.min / MEMBERS_AT_A_TIME) * MEMBERS_AT_A_TIME - MEMBERS_BESIDE;
  const last = Math.ceil(window.max / MEMBERS_AT_A_TIME) * MEMBERS_AT_A_TIME + MEMBERS_BESIDE;
  return values.map((value, index) => {
    const x = xs[index] ?? Number.NaN;
    return x >= first && x <= last ? value : Number.NaN;
  });
}

/** Cuts off columns at the ends of their axis. */
function clamped(
  pixels: readonly number[],
  { start, factor }: Scaling,
  { min, max }: Range,
): readonly number[] {
  const [one, other] = [start + min * factor, start + max * factor];
  const [low, high] = [Math.min(one, other), Math.max(one, other)];
  return pixels.map((pixel) => Math.min(Math.max(pixel, low), high));
}

/**
 * Returns the value at which columns and areas start. This is the threshold, or the nearest end of the axis.
 * If the threshold is null, columns start at zero, and areas at the start of the axis.
 */
function baseOf({ min, max }: Range, { options: { threshold = 0 }, type }: Series): number {
  if (threshold === null && type.standsOnZero !== "always") return min;
  return Math.min(Math.max(threshold ?? 0, min), max);
}

export function placeSeries(layout: Layout): PlacedSeries[] {
  const main = mainScaling(layout);
  const values = layout.values.map((axis) => ({ axis, scaling: valueScaling(layout, axis) }));
  return layout.series.flatMap((series) => {
    const value = values[series.yAxis];
    if (!series.visible || !value) return [];
    const { stack, xs, ys } = series;
    const place = (values: readonly number[]) => {
      const pixels = valuesToPixels(values, value.scaling);
      return series.type.hasColumns ? clamped(pixels, value.scaling, value.axis) : pixels;
    };
    return {
      series,
      isInverted: layout.isInverted,
      along: valuesToPixels(xs, main),
      across: place(onlyNearWindow(stack?.to ?? ys, series, layout.main)),
      bases: stack && place(stack.from),
      base: valueToPixel(value.scaling, baseOf(value.axis, series)),
      isCut: value.axis.min > 0,
      slot: Math.abs(main.factor) * layout.main.pointRange,
    };
  });
}

/** Whether a position on the main axis is visible. */
export function isInPlot({ plot, isInverted }: Layout, along = Number.NaN): boolean {
  const start = isInverted ? plot.top : plot.left;
  const length = isInverted ? plot.height : plot.width;
  return along >= start - 1 && along <= start + length + 1;
}
