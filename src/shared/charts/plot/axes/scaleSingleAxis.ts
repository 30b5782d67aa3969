import { removeRoundingError } from "../../../core/numbers.ts";
import type { Range } from "../../range.ts";
import { stepsRoundedDown, stepsRoundedUp, ticksWithin } from "../../ticks.ts";
import { costOfTicks, roundStepsFrom, type Step, wantedTicks } from "./roundSteps.ts";
import {
  getFixedInterval,
  isFixedAtEnd,
  isFixedAtStart,
  type Scale,
  type ValueAxis,
} from "./valueAxis.ts";

/** The cost of a fixed end that is not a tick. */
const COST_OF_UNEVEN_END = 0.25;
/** The cost of ticks such as 10, 30, 50, which are not multiples of their step. */
const COST_OF_HALF_STEPS = 0.1;
/**
 * A tick is left out if its distance to an end of the axis is less than this share of a step. The end has its
 * own label.
 */
const NEAREST_TO_END = 0.4;

/** A possible way to divide the axis. The one with the lowest cost is used. */
interface Division extends Range {
  readonly step: number;
  /** The steps start at this value, in both directions. */
  readonly origin: number;
  readonly cost: number;
}

function isMultiple(value: number, step: number): boolean {
  return stepsRoundedDown(value, step) === stepsRoundedUp(value, step);
}

/** Returns the values at which the steps can start: zero, or the fixed start of the axis. */
function originsOf(axis: ValueAxis, step: number): readonly number[] {
  const { min, max } = axis.reach;
  const isAcrossZero = min < 0 && max > 0;
  if (!isFixedAtStart(axis) || isAcrossZero || isMultiple(min, step)) return [0];
  if (getFixedInterval(axis)) return [min];
  return isMultiple(min, step / 2) ? [0, min] : [0];
}

function divide(axis: ValueAxis, { size: step, cost }: Step, origin: number): Division {
  const { reach } = axis;
  const [isStartFixed, isEndFixed] = [isFixedAtStart(axis), isFixedAtEnd(axis)];
  const lower = removeRoundingError(origin + stepsRoundedDown(reach.min - origin, step) * step);
  const upper = removeRoundingError(origin + stepsRoundedUp(reach.max - origin, step) * step);
  const min = isStartFixed ? reach.min : lower;
  const max = isEndFixed ? reach.max : upper;
  const span = reach.max - reach.min;
  const unevenEnds = [isStartFixed && min !== lower, isEndFixed && max !== upper].filter(Boolean);
  return {
    step,
    origin,
    min,
    max,
    cost:
      cost +
      (max - min) / span -
      1 +
      unevenEnds.length * COST_OF_UNEVEN_END +
      (origin === 0 ? 0 : COST_OF_HALF_STEPS) +
      costOfTicks(axis, Math.ceil((max - min) / step) + 1),
  };
}

/** Returns the ticks. Both ends of the axis are always ticks, even if they are fixed and not round. */
function positionsOf({ min, max, step, origin }: Division, length: number): readonly number[] {
  const gap = step * NEAREST_TO_END;
  const between = ticksWithin({ min: min - origin, max: max - origin }, step, length)
    .map((at) => removeRoundingError(at + origin))
    .filter((at) => at - min >= gap && max - at >= gap);
  return [min, ...between, max];
}

/** If two values differ by a smaller share than this, the difference is a rounding error. */
const ROUNDING_ERROR = 1e-9;

/**
 * Shows the value in the middle of the axis. Only a zero at which columns or areas start is shown at the
 * lower end.
 */
function scaleForSingleValue({ reach, isFromZero }: ValueAxis): Scale {
  const value = removeRoundingError(reach.min);
  if (isFromZero && value === 0) return { min: 0, max: 1, positions: [0] };
  const half = Math.max(Math.abs(value) * ROUNDING_ERROR, 0.5);
  return { min: value - half, max: value + half, positions: [value] };
}

/** Finds round ticks that leave little empty space on the axis, without regard to other axes. */
export function scaleSingleAxis(axis: ValueAxis): Scale {
  const { reach, length } = axis;
  const span = reach.max - reach.min;
  if (!(span > Math.abs(reach.min) * ROUNDING_ERROR)) return scaleForSingleValue(axis);
  const interval = getFixedInterval(axis);
  // The options may contain an interval for much larger values. With more than one tick on each pixel, show
  // only the ends of the axis.
  if (interval && span / interval >= length) return { ...reach, positions: [reach.min, reach.max] };
  const steps = interval
    ? [{ size: interval, cost: 0 }]
    : roundStepsFrom(span / wantedTicks(axis), axis);
  const divisions = steps.flatMap((step) =>
    originsOf(axis, step.size).map((origin) => divide(axis, step, origin)),
  );
  const best = divisions.reduce((one, other) => (other.cost < one.cost ? other : one));
  return { min: best.min, max: best.max, positions: positionsOf(best, length) };
}
