import type { Range } from "../../range.ts";
import { createArrayFromRange, type TickPlan, type ZeroCounts } from "./spread.ts";
import { isCustom, isFixedRange, type ValueAxis } from "./valueAxis.ts";

const DEFAULT_TICK_PIXEL_INTERVAL = 72;
const FEWEST_TICKS = 3;
const MOST_TICKS = 50;

/** As many ticks as somebody asked for, or as the axis has room for. */
export function wantedTicks({ length, options }: ValueAxis): number {
  const { tickAmount, tickPixelInterval } = options;
  return typeof tickAmount === "number" && tickAmount >= 2
    ? Math.min(Math.round(tickAmount), MOST_TICKS)
    : tickCount(length, tickPixelInterval);
}

/** How an axis divides around zero, as signed shares of its range. */
export interface ZeroSplit {
  readonly min: number;
  readonly max: number;
}

const EVEN_SPLIT: ZeroSplit = { min: 0.5, max: 0.5 };
const ALL_POSITIVE: ZeroSplit = { min: 0, max: 1 };
const ALL_NEGATIVE: ZeroSplit = { min: 1, max: 0 };

export function tickCount(length: number, tickPixelInterval = DEFAULT_TICK_PIXEL_INTERVAL): number {
  const interval = tickPixelInterval > 0 ? tickPixelInterval : DEFAULT_TICK_PIXEL_INTERVAL;
  const count = Math.ceil(length / interval) + 1;
  return Math.min(Math.max(count, FEWEST_TICKS), MOST_TICKS);
}

export function splitOf({ min, max }: Range): ZeroSplit {
  const range = Math.abs(max - min);
  if (range === 0)
    return max > 0
      ? { min: Number.POSITIVE_INFINITY, max: Number.POSITIVE_INFINITY }
      : ALL_NEGATIVE;
  if (min >= 0) return ALL_POSITIVE;
  if (max <= 0) return ALL_NEGATIVE;
  return { min: min / range, max: max / range };
}

/** The share above zero, then the one below, as splits are compared: 1 below when all is negative. */
function chooseBetween(chosen: ZeroSplit, later: ZeroSplit): ZeroSplit {
  if (chosen.max > later.max && chosen.min > later.min) return later;
  return chosen.max === later.min || chosen.min === later.max ? EVEN_SPLIT : chosen;
}

export function chooseSplit(splits: readonly ZeroSplit[]): ZeroSplit {
  const [first, ...others] = splits;
  const chosen = others.reduce(chooseBetween, first ?? EVEN_SPLIT);
  return chosen.min === chosen.max ? EVEN_SPLIT : chosen;
}

export function countsOf(split: ZeroSplit, count: number): ZeroCounts {
  if (split.min === split.max) {
    const half = Math.min(Math.max(Math.floor(count / 2), 1), 3);
    return { below: half, above: half };
  }
  if (split.min === 0) return { below: 0, above: count };
  if (split.max === 0) return { below: count, above: 0 };
  const below = Math.ceil(Math.abs((count - 1) * split.min));
  return { below, above: count - below };
}

/** The split that the axes of a chart share. */
export function sharedSplit(axes: readonly ValueAxis[]): ZeroSplit {
  const custom = axes.filter(isCustom);
  const [only] = custom;
  if (!only) return chooseSplit(axes.map((axis) => splitOf(axis.data)));
  if (custom.length > 1) return EVEN_SPLIT;
  const { min, max } = only.extremes;
  return min <= 0 && max >= 0 && max > min
    ? { min: min / (max - min), max: max / (max - min) }
    : EVEN_SPLIT;
}

function sameEnd(ends: readonly number[]): boolean {
  return Math.sign(ends[0] ?? 0) === Math.sign(ends[1] ?? 0);
}

function alignBelowOnly(axis: ValueAxis): Range {
  const { extremes, data, options } = axis;
  if (options.scaleAtZero) return { min: extremes.min, max: 0 };
  return {
    min: extremes.min,
    max: options.autoMax === false ? extremes.max : Math.max(extremes.max, data.max),
  };
}

function alignAboveOnly(axis: ValueAxis): Range {
  const { extremes, data, options } = axis;
  if (options.scaleAtZero) return { min: 0, max: extremes.max };
  return {
    min: options.autoMin === false ? extremes.min : Math.min(extremes.min, data.min),
    max: extremes.max,
  };
}

/** Gives the axis the same proportion around zero as the one that reaches furthest. */
function alignProportions(axis: ValueAxis, first: Range, second: Range): Range {
  const { extremes, options } = axis;
  let { min, max } = extremes;
  if (sameEnd([first.max, second.max])) {
    const deepest = second.min < first.min ? second : first;
    const aligned = (deepest.min / deepest.max) * max;
    min = options.autoMin === false ? extremes.min : Math.min(extremes.min, aligned);
  }
  if (sameEnd([first.min, second.min])) {
    const highest = first.max > second.max ? first : second;
    const aligned = (highest.max / highest.min) * min;
    max = options.autoMax === false ? extremes.max : Math.max(extremes.max, aligned);
  }
  return { min, max };
}

/** The axis' range, widened so that its zero lies as high as on the chart's other axes. */
export function alignedRange(axis: ValueAxis, axes: readonly ValueAxis[]): Range {
  const fixed = axes.filter(isFixedRange);
  const leader = fixed.length <= 2 ? fixed[0] : undefined;
  const ordered = leader ? [leader, ...axes.filter((other) => other !== leader)] : axes;
  const [first, second] = ordered.map((other) => other.extremes);
  if (!first || !second) return axis.extremes;

  const leading = [first, second];
  if (leading.every(({ min, max }) => min <= 0 && max <= 0)) return alignBelowOnly(axis);
  if (leading.every(({ min, max }) => min >= 0 && max >= 0)) return alignAboveOnly(axis);
  if (sameEnd([first.max, second.max]) || sameEnd([first.min, second.min])) {
    return alignProportions(axis, first, second);
  }
  const { min, max } = axis.extremes;
  return min < 0 ? { min, max: Math.abs(min) } : { min: -max, max };
}

/** Ticks of one of several visible value axes that have their zero lines at one height. */
export function alignedTicks(
  axis: ValueAxis,
  axes: readonly ValueAxis[],
  split: ZeroSplit,
  counts?: ZeroCounts,
): TickPlan {
  const count = wantedTicks(axis);
  const zeroCounts = counts ?? countsOf(split, count);
  return createArrayFromRange(alignedRange(axis, axes), axis, { count, several: true, zeroCounts });
}
