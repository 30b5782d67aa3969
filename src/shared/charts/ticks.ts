import { exact } from "../core/numbers.ts";
import type { Range } from "./range.ts";

const ROUND_STEPS = [1, 2, 2.5, 5, 10];
/** Numbers that differ by less than this share are meant to be the same. */
const TOLERANCE = 1e-10;

/** The next 1, 2, 2.5 or 5 times a power of ten. */
export function roundStep(step: number): number {
  if (!(step > 0) || !Number.isFinite(step)) return 1;
  const power = 10 ** Math.floor(Math.log10(step));
  const factor = ROUND_STEPS.find((round) => round * power >= step * (1 - TOLERANCE)) ?? 10;
  return exact(factor * power);
}

/** How many steps lead to the value; a whole number where only noise parts it from one. */
function stepsTo(value: number, step: number): number {
  const steps = value / step;
  const whole = Math.round(steps);
  return Math.abs(steps - whole) <= Math.abs(whole) * TOLERANCE ? whole : steps;
}

/** Steps from zero to the last tick that does not lie above the value. */
export function stepsUpTo(value: number, step: number): number {
  return Math.floor(stepsTo(value, step));
}

/** Steps from zero to the first tick that does not lie below it. */
export function stepsFrom(value: number, step: number): number {
  return Math.ceil(stepsTo(value, step));
}

/** Multiples of a step between two values. Where there would be one on each pixel, only these two. */
export function ticksWithin({ min, max }: Range, step: number, length: number): readonly number[] {
  const first = stepsFrom(min, step);
  const count = stepsUpTo(max, step) - first + 1;
  if (!(count <= Math.max(length, 2))) return [min, max];
  return Array.from({ length: Math.max(count, 0) }, (_, index) => exact((first + index) * step));
}
