import type { ValueAxis } from "./valueAxis.ts";

/** Distances between ticks, in tenths of a power of ten, with what it costs to read them. */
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
/** Who counts in threes or sixes must start at zero. */
const COST_AWAY_FROM_ZERO = 3;
const DEFAULT_TICK_PIXEL_INTERVAL = 72;
const FEWEST_TICKS = 3;
/** Where nobody asked for a number of them: more would not be read. */
const MOST_USUAL_TICKS = 11;
const MOST_TICKS = 50;
const COST_OF_ONE_TICK_MORE_OR_LESS = 0.06;
/** Where somebody asked for so many. */
const COST_OF_ANOTHER_AMOUNT = 1;
const COST_OF_TWO_TICKS = 0.3;

/** A number does not have the digits for ticks closer than this share of it. */
const FINEST_STEP = 1e-12;

export interface Step {
  readonly size: number;
  /** How much harder its multiples are to read than those of 1, 2 and 5. */
  readonly cost: number;
}

function tickCount(length: number, tickPixelInterval = DEFAULT_TICK_PIXEL_INTERVAL): number {
  const interval = tickPixelInterval > 0 ? tickPixelInterval : DEFAULT_TICK_PIXEL_INTERVAL;
  const count = Math.ceil(length / interval) + 1;
  return Math.min(Math.max(count, FEWEST_TICKS), MOST_USUAL_TICKS);
}

/** As many ticks as somebody asked for, or as the axis has room for. */
export function wantedTicks({ length, options }: ValueAxis): number {
  const { tickAmount, tickPixelInterval } = options;
  return typeof tickAmount === "number" && tickAmount >= 2
    ? Math.min(Math.round(tickAmount), MOST_TICKS)
    : tickCount(length, tickPixelInterval);
}

export function costOfTicks(axis: ValueAxis, count: number): number {
  const cost = axis.options.tickAmount ? COST_OF_ANOTHER_AMOUNT : COST_OF_ONE_TICK_MORE_OR_LESS;
  return Math.abs(count - wantedTicks(axis)) * cost + (count <= 2 ? COST_OF_TWO_TICKS : 0);
}

/** Round steps from `least` on, up to some ten times as much. */
export function roundStepsFrom(least: number, { isWhole, reach }: ValueAxis): Step[] {
  const finest = Math.max(Math.abs(reach.min), Math.abs(reach.max)) * FINEST_STEP;
  const smallest = Math.max(least, finest, isWhole ? 1 : 0);
  const power = Math.floor(Math.log10(smallest));
  const isAway = reach.min > 0 || reach.max < 0;
  const steps: Step[] = [];
  for (const unit of [10 ** power, 10 ** (power + 1)]) {
    for (const [tenths, cost] of ROUND_STEPS) {
      const size = (tenths * unit) / 10;
      if (size < smallest * (1 - 1e-10) || (isWhole && !Number.isInteger(size))) continue;
      steps.push({ size, cost: isAway ? cost * COST_AWAY_FROM_ZERO : cost });
    }
  }
  return steps;
}
