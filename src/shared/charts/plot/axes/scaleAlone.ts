import { exact } from "../../../core/numbers.ts";
import type { Range } from "../../range.ts";
import { stepsFrom, stepsUpTo, ticksWithin } from "../../ticks.ts";
import { costOfTicks, roundStepsFrom, type Step, wantedTicks } from "./roundSteps.ts";
import {
  givenInterval,
  isFixedAtEnd,
  isFixedAtStart,
  type Scale,
  type ValueAxis,
} from "./valueAxis.ts";

/** What it costs to read an axis whose fixed end lies between two ticks. */
const COST_OF_UNEVEN_END = 0.25;
/** Ticks counted from a fixed start that is itself only half a step: 10, 30, 50. */
const COST_OF_HALF_STEPS = 0.1;
/** A round value nearer than this to a fixed end, in steps, gives way to it. */
const NEAREST_TO_END = 0.4;

/** A way to divide the axis. */
interface Division extends Range {
  readonly step: number;
  /** A value from which the ticks are counted. */
  readonly origin: number;
  readonly cost: number;
}

function isMultiple(value: number, step: number): boolean {
  return stepsUpTo(value, step) === stepsFrom(value, step);
}

/** Ticks are multiples of their step, or counted from where somebody lets the axis start. */
function originsOf(axis: ValueAxis, step: number): readonly number[] {
  const { min, max } = axis.reach;
  const isAcrossZero = min < 0 && max > 0;
  if (!isFixedAtStart(axis) || isAcrossZero || isMultiple(min, step)) return [0];
  if (givenInterval(axis)) return [min];
  return isMultiple(min, step / 2) ? [0, min] : [0];
}

function divide(axis: ValueAxis, { size: step, cost }: Step, origin: number): Division {
  const { reach } = axis;
  const [isStartFixed, isEndFixed] = [isFixedAtStart(axis), isFixedAtEnd(axis)];
  const lower = exact(origin + stepsUpTo(reach.min - origin, step) * step);
  const upper = exact(origin + stepsFrom(reach.max - origin, step) * step);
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

/** The ticks between the ends, and the ends: those that somebody fixed are named, too. */
function positionsOf({ min, max, step, origin }: Division, length: number): readonly number[] {
  const gap = step * NEAREST_TO_END;
  const between = ticksWithin({ min: min - origin, max: max - origin }, step, length)
    .map((at) => exact(at + origin))
    .filter((at) => at - min >= gap && max - at >= gap);
  return [min, ...between, max];
}

/** Values that differ by less than this share are one: only the noise of a calculation parts them. */
const NOISE = 1e-9;

/** An axis that holds a single value shows it in its middle, and zero where series stand on it. */
function scaleForOne({ reach, isFromZero }: ValueAxis): Scale {
  const value = exact(reach.min);
  if (isFromZero && value === 0) return { min: 0, max: 1, positions: [0] };
  const half = Math.max(Math.abs(value) * NOISE, 0.5);
  return { min: value - half, max: value + half, positions: [value] };
}

/** Round ticks with little empty space around what the axis holds. */
export function scaleAlone(axis: ValueAxis): Scale {
  const { reach, length } = axis;
  const span = reach.max - reach.min;
  if (!(span > Math.abs(reach.min) * NOISE)) return scaleForOne(axis);
  const interval = givenInterval(axis);
  // Chosen for few data, it may be far too small for many.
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
