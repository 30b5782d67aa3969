import type { Range } from "../range.ts";
import { bottom } from "../shapes.ts";
import type { MainAxis } from "./axes/mainAxis.ts";
import type { PlacedValueAxis } from "./axes/placeAxes.ts";
import type { Layout } from "./layout.ts";
import type { Series } from "./series.ts";

/** Whoever scrolls through thousands of members waits for all that is drawn of them. */
const MEMBERS_AT_A_TIME = 100;
/** Lines lead on to what is out of sight. */
const MEMBERS_BESIDE = 2;

/** Turns values of an axis into pixels of the chart, and back. */
export interface Scaling {
  readonly start: number;
  readonly factor: number;
  /** Exact at both ends of the axis, where the first and the last day lie. */
  readonly valueAt: (pixel: number) => number;
}

export function scale({ start, factor }: Scaling, value: number): number {
  return start + value * factor;
}

function scaling(from: number, to: number, { min, max }: Range, isReversed: boolean): Scaling {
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
    ? scaling(plot.top, bottom(plot), main.range, isReversed)
    : scaling(plot.left, plot.left + plot.width, main.range, isReversed);
}

export function valueScaling({ plot, isInverted }: Layout, axis: PlacedValueAxis): Scaling {
  const isReversed = axis.options.reversed === true;
  return isInverted
    ? scaling(plot.left, plot.left + plot.width, axis, isReversed)
    : scaling(bottom(plot), plot.top, axis, isReversed);
}

/** A series whose points have their place: along the main axis, and across it. */
export interface PlacedSeries {
  readonly series: Series;
  readonly isInverted: boolean;
  readonly along: readonly number[];
  readonly across: readonly number[];
  /** Where columns and areas start: for each point when they are stacked, else for all. */
  readonly bases: readonly number[] | undefined;
  readonly base: number;
  /** Zero lies below the axis, so columns are cut off at its start. */
  readonly isCut: boolean;
  /** Pixels along the main axis that a point may take. */
  readonly slot: number;
}

/** For each point of each series: a function called for every value would cost more than the rest. */
function scaled(values: readonly number[], { start, factor }: Scaling): number[] {
  const pixels = new Array<number>(values.length);
  for (let index = 0; index < values.length; index++) {
    pixels[index] = start + (values[index] ?? Number.NaN) * factor;
  }
  return pixels;
}

/** The values at the members in sight and around them. They change by the hundred, or dashes would run. */
function nearWindow(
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

/** Columns end where their axis does. */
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
 * The threshold, or the end of the axis that lies nearest to it. Without one, columns still stand on
 * zero, and all else on the axis' start.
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
      const pixels = scaled(values, value.scaling);
      return series.type.hasColumns ? clamped(pixels, value.scaling, value.axis) : pixels;
    };
    return {
      series,
      isInverted: layout.isInverted,
      along: scaled(xs, main),
      across: place(nearWindow(stack?.to ?? ys, series, layout.main)),
      bases: stack && place(stack.from),
      base: scale(value.scaling, baseOf(value.axis, series)),
      isCut: value.axis.min > 0,
      slot: Math.abs(main.factor) * layout.main.pointRange,
    };
  });
}

/** Whether a place along the main axis belongs to the part that shows. */
export function isInSight({ plot, isInverted }: Layout, along = Number.NaN): boolean {
  const start = isInverted ? plot.top : plot.left;
  const length = isInverted ? plot.height : plot.width;
  return along >= start - 1 && along <= start + length + 1;
}
