import { removeRoundingError } from "../../../core/numbers.ts";
import type { Range } from "../../range.ts";
import { countStepsRoundedDown, countStepsRoundedUp, ticksWithin } from "../../ticks.ts";
import { getTickCountCost, getWantedTickCount, listRoundSteps, type Step } from "./roundSteps.ts";
import {
  type AxisScale,
  getFixedTickInterval,
  hasFixedMax,
  hasFixedMin,
  type ValueAxis,
} from "./valueAxis.ts";

/** The cost if the options fix an end of the axis between two ticks. */
const COST_OF_UNEVEN_END = 0.25;
/** The cost of ticks such as 10, 30 and 50, which are not multiples of their distance. */
const COST_OF_HALF_STEPS = 0.1;
/**
 * The ends of an axis always have labels. Other ticks are left out if their distance to an end is less than
 * this share of a step.
 */
const MIN_DISTANCE_TO_END = 0.4;

/** A possible range of the axis, divided into steps. The division with the lowest cost is used. */
interface Division extends Range {
  readonly step: number;
  /** The steps start at this value, in both directions. */
  readonly origin: number;
  readonly cost: number;
}

function isMultiple(value: number, step: number): boolean {
  return countStepsRoundedDown(value, step) === countStepsRoundedUp(value, step);
}

/** Returns the values at which the steps can start: zero, or the fixed start of the axis. */
function listOrigins(axis: ValueAxis, step: number): readonly number[] {
  const { min, max } = axis.requiredRange;
  const isAcrossZero = min < 0 && max > 0;
  if (!hasFixedMin(axis) || isAcrossZero || isMultiple(min, step)) return [0];
  if (getFixedTickInterval(axis)) return [min];
  return isMultiple(min, step / 2) ? [0, min] : [0];
}

function createDivision(axis: ValueAxis, { size: step, cost }: Step, origin: number): Division {
  const { requiredRange } = axis;
  const [isStartFixed, isEndFixed] = [hasFixedMin(axis), hasFixedMax(axis)];
  const lower = removeRoundingError(
    origin + countStepsRoundedDown(requiredRange.min - origin, step) * step,
  );
  const upper = removeRoundingError(
    origin + countStepsRoundedUp(requiredRange.max - origin, step) * step,
  );
  const min = isStartFixed ? requiredRange.min : lower;
  const max = isEndFixed ? requiredRange.max : upper;
  const span = requiredRange.max - requiredRange.min;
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
      getTickCountCost(axis, Math.ceil((max - min) / step) + 1),
  };
}

/** Returns the ticks. Both ends of the axis are always ticks, even if they are fixed and not round. */
function getTicks({ min, max, step, origin }: Division, length: number): readonly number[] {
  const gap = step * MIN_DISTANCE_TO_END;
  const between = ticksWithin({ min: min - origin, max: max - origin }, step, length)
    .map((at) => removeRoundingError(at + origin))
    .filter((at) => at - min >= gap && max - at >= gap);
  return [min, ...between, max];
}

/** If two values differ by a smaller share than this, the difference is a rounding error. */
const ROUNDING_ERROR = 1e-9;

/**
 * If all data have the same value, it is in the middle of the axis. Only a zero at which columns or areas
 * start is at the lower end.
 */
function scaleForSingleValue({ requiredRange, includesZero }: ValueAxis): AxisScale {
  const value = removeRoundingError(requiredRange.min);
  if (includesZero && value === 0) return { min: 0, max: 1, ticks: [0] };
  const half = Math.max(Math.abs(value) * ROUNDING_ERROR, 0.5);
  return { min: value - half, max: value + half, ticks: [value] };
}

/** Finds round ticks that leave little empty space on the axis, without regard to other axes. */
export function scaleSingleAxis(axis: ValueAxis): AxisScale {
  const { requiredRange, length } = axis;
  const span = requiredRange.max - requiredRange.min;
  if (!(span > Math.abs(requiredRange.min) * ROUNDING_ERROR)) return scaleForSingleValue(axis);
  const interval = getFixedTickInterval(axis);
  // The options may contain an interval that was meant for much larger values. If each pixel had more than
  // one tick, show only the ends of the axis.
  if (interval && span / interval >= length)
    return { ...requiredRange, ticks: [requiredRange.min, requiredRange.max] };
  const steps = interval
    ? [{ size: interval, cost: 0 }]
    : listRoundSteps(span / getWantedTickCount(axis), axis);
  const divisions = steps.flatMap((step) =>
    listOrigins(axis, step.size).map((origin) => createDivision(axis, step, origin)),
  );
  const best = divisions.reduce((one, other) => (other.cost < one.cost ? other : one));
  return { min: best.min, max: best.max, ticks: getTicks(best, length) };
}
