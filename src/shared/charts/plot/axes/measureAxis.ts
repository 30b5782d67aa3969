import { type Range, rangeOf, union } from "../../range.ts";
import { roundUpStep, stepsRoundedDown, stepsRoundedUp } from "../../ticks.ts";
import { labelNumbers } from "./continuousAxis.ts";
import type { MainAxis, MainAxisInput } from "./mainAxis.ts";

const INTERVAL_PX = 80;

function dataOf({ series }: MainAxisInput): Range {
  const ranges = series
    .filter(({ visible }) => visible)
    .map(({ xs, sides }) => (sides ? union(rangeOf(sides.from), rangeOf(sides.to)) : rangeOf(xs)));
  return widenIfEmpty(union(...ranges) ?? { min: 0, max: 1 });
}

/** Returns the same range, or adds space on both sides if it contains only a single value. */
function widenIfEmpty({ min, max }: Range): Range {
  return min === max ? { min: min - 0.5, max: max + 0.5 } : { min, max };
}

/**
 * Lays out the main axis of a scatter chart or of blocks. It starts and ends at a tick, unless the options
 * set its ends.
 */
export function layOutMeasure(input: MainAxisInput): MainAxis {
  const { options, length } = input;
  const data = dataOf(input);
  const wanted = { min: options.min ?? data.min, max: options.max ?? data.max };
  const interval =
    options.tickInterval ??
    roundUpStep((wanted.max - wanted.min) / Math.max(length / INTERVAL_PX, 1));
  const range = widenIfEmpty({
    min: options.min ?? stepsRoundedDown(wanted.min, interval) * interval,
    max: options.max ?? stepsRoundedUp(wanted.max, interval) * interval,
  });
  const labels = labelNumbers(input, range, interval);
  return { showsMembers: false, range, pointRange: 0, ...labels, levels: [] };
}
