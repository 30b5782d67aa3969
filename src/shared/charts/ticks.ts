import { removeRoundingError } from "../core/numbers.ts";
import type { Range } from "./range.ts";

const ROUND_STEPS = [1, 2, 2.5, 5, 10];
/** Numbers that differ by less than this share count as equal. */
const TOLERANCE = 1e-10;

/** Rounds up to 1, 2, 2.5 or 5 times a power of ten. */
export function roundUpStep(step: number): number {
  if (!(step > 0) || !Number.isFinite(step)) return 1;
  const power = 10 ** Math.floor(Math.log10(step));
  const factor = ROUND_STEPS.find((round) => round * power >= step * (1 - TOLERANCE)) ?? 10;
  return removeRoundingError(factor * power);
}

/**
 * Returns `value / step`. If the result differs from a whole number only by a rounding error, it is rounded.
 */
function countSteps(value: number, step: number): number {
  const steps = value / step;
  const whole = Math.round(steps);
  return Math.abs(steps - whole) <= Math.abs(whole) * TOLERANCE ? whole : steps;
}

/** Returns the number of steps from zero to the last tick that is not above the value. */
export function countStepsRoundedDown(value: number, step: number): number {
  return Math.floor(countSteps(value, step));
}

/** Returns the number of steps from zero to the first tick that is not below the value. */
export function countStepsRoundedUp(value: number, step: number): number {
  return Math.ceil(countSteps(value, step));
}

/**
 * Returns the multiples of `step` in this range. If there were more than one on each pixel, returns only the
 * ends of the range.
 */
export function ticksWithin(
  { min, max }: Range,
  step: number,
  lengthPx: number,
): readonly number[] {
  const first = countStepsRoundedUp(min, step);
  const count = countStepsRoundedDown(max, step) - first + 1;
  if (!(count <= Math.max(lengthPx, 2))) return [min, max];
  return Array.from({ length: Math.max(count, 0) }, (_, index) =>
    removeRoundingError((first + index) * step),
  );
}
