import { mergeRanges, type Range, rangeOf } from "../../range.ts";
import { countStepsRoundedDown, countStepsRoundedUp, roundUpStep } from "../../ticks.ts";
import { placeNumberLabels } from "./continuousAxis.ts";
import type { MainAxis, MainAxisInput } from "./mainAxis.ts";

const INTERVAL_PX = 80;

function getDataRange({ series }: MainAxisInput): Range {
  const ranges = series
    .filter(({ visible }) => visible)
    .map(({ xs, mainRanges }) =>
      mainRanges ? mergeRanges(rangeOf(mainRanges.from), rangeOf(mainRanges.to)) : rangeOf(xs),
    );
  return widenIfEmpty(mergeRanges(...ranges) ?? { min: 0, max: 1 });
}

/** Returns the same range, or adds space on both sides if it contains only a single value. */
function widenIfEmpty({ min, max }: Range): Range {
  return min === max ? { min: min - 0.5, max: max + 0.5 } : { min, max };
}

/**
 * Lays out the main axis of a scatter chart or of blocks. It starts and ends at a tick, unless the options
 * set its ends.
 */
export function layOutMeasureAxis(input: MainAxisInput): MainAxis {
  const { options, length } = input;
  const data = getDataRange(input);
  const exactRange = { min: options.min ?? data.min, max: options.max ?? data.max };
  const interval =
    options.tickInterval ??
    roundUpStep((exactRange.max - exactRange.min) / Math.max(length / INTERVAL_PX, 1));
  const range = widenIfEmpty({
    min: options.min ?? countStepsRoundedDown(exactRange.min, interval) * interval,
    max: options.max ?? countStepsRoundedUp(exactRange.max, interval) * interval,
  });
  const labels = placeNumberLabels(input, range, interval);
  return { showsMembers: false, range, pointRange: 0, ...labels, groupLevels: [] };
}
