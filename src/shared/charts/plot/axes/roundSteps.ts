import type { ValueAxis } from "./valueAxis.ts";

/**
 * The possible steps between ticks, in tenths of a power of ten: 25 stands for 2.5, 25, 250 … The cost is
 * higher if the multiples of a step are hard to read.
 */
const ROUND_STEPS: readonly (readonly [tenths: number, cost: number])[] = [
  [10, 0],
  [15, 0.2],
  [20, 0],
  [25, 0.03],
  [30, 0.15],
  [40, 0.1],
  [50, 0],
  [60, 0.3],
  [80, 0.3],
];
/**
 * If an axis doesn't include zero, multiples of 3 or 6 are even harder to read. The cost of a step is then
 * multiplied by this number.
 */
const COST_AWAY_FROM_ZERO = 3;
const DEFAULT_TICK_PIXEL_INTERVAL = 72;
const MIN_TICKS = 3;
/** There are only more ticks if the option `tickAmount` requests them. */
const MAX_DEFAULT_TICKS = 11;
const MAX_TICKS = 50;
const COST_OF_ONE_TICK_MORE_OR_LESS = 0.06;
/** The cost of each tick that an axis has more or less than the option `tickAmount` requests. */
const COST_OF_ANOTHER_AMOUNT = 1;
const COST_OF_TWO_TICKS = 0.3;

/** The smallest step, as a share of the largest value. Numbers don't have enough digits for smaller steps. */
const MIN_STEP = 1e-12;

export interface Step {
  readonly size: number;
  /**
   * The cost is higher if the multiples of the step are hard to read. It is 0 for steps such as 1, 2 and 5.
   */
  readonly cost: number;
}

function getDefaultTickCount(
  length: number,
  tickPixelInterval = DEFAULT_TICK_PIXEL_INTERVAL,
): number {
  const interval = tickPixelInterval > 0 ? tickPixelInterval : DEFAULT_TICK_PIXEL_INTERVAL;
  const count = Math.ceil(length / interval) + 1;
  return Math.min(Math.max(count, MIN_TICKS), MAX_DEFAULT_TICKS);
}

/** Returns the option `tickAmount`, or the number of ticks for which the axis has room. */
export function getWantedTickCount({ length, options }: ValueAxis): number {
  const { tickAmount, tickPixelInterval } = options;
  return typeof tickAmount === "number" && tickAmount >= 2
    ? Math.min(Math.round(tickAmount), MAX_TICKS)
    : getDefaultTickCount(length, tickPixelInterval);
}

export function getTickCountCost(axis: ValueAxis, count: number): number {
  const cost = axis.options.tickAmount ? COST_OF_ANOTHER_AMOUNT : COST_OF_ONE_TICK_MORE_OR_LESS;
  return Math.abs(count - getWantedTickCount(axis)) * cost + (count <= 2 ? COST_OF_TWO_TICKS : 0);
}

/** Returns the round steps that are not smaller than `minSize`. For 20, these are 20, 25, 30 … 800. */
export function listRoundSteps(
  minSize: number,
  { hasWholeTicks, requiredRange }: ValueAxis,
): Step[] {
  const finest = Math.max(Math.abs(requiredRange.min), Math.abs(requiredRange.max)) * MIN_STEP;
  const smallest = Math.max(minSize, finest, hasWholeTicks ? 1 : 0);
  const power = Math.floor(Math.log10(smallest));
  const isAway = requiredRange.min > 0 || requiredRange.max < 0;
  const steps: Step[] = [];
  for (const unit of [10 ** power, 10 ** (power + 1)]) {
    for (const [tenths, cost] of ROUND_STEPS) {
      const size = (tenths * unit) / 10;
      if (size < smallest * (1 - 1e-10) || (hasWholeTicks && !Number.isInteger(size))) continue;
      steps.push({ size, cost: isAway ? cost * COST_AWAY_FROM_ZERO : cost });
    }
  }
  return steps;
}
