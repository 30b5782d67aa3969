import { removeRoundingError } from "../../../core/numbers.ts";
import { countStepsRoundedUp, ticksWithin } from "../../ticks.ts";
import { getTickCountCost, getWantedTickCount, listRoundSteps, type Step } from "./roundSteps.ts";
import { scaleSingleAxis } from "./scaleSingleAxis.ts";
import {
  type AxisScale,
  getFixedTickInterval,
  hasFixedMax,
  hasFixedMin,
  hasFixedMinOrMax,
  type ValueAxis,
} from "./valueAxis.ts";

/**
 * The zeros of all axes are at the same height. If the data would then fill less than this share of an axis,
 * this axis is scaled alone.
 */
const MIN_FILLED_SHARE = 0.2;

/**
 * The number of equal parts into which an axis is divided below and above zero. All axes have the same
 * numbers, so that their zeros and ticks are at the same heights.
 */
interface Parts {
  readonly below: number;
  readonly above: number;
}

interface Fit {
  /** The size of each part in units of the axis: 50 if the parts end at 50, 100, 150 … */
  readonly partSize: number;
  readonly cost: number;
}

function findCheapestStep(steps: readonly Step[], costOf: (step: Step) => number): Fit | undefined {
  let best: Fit | undefined;
  for (const step of steps) {
    const cost = costOf(step);
    if (!best || cost < best.cost) best = { partSize: step.size, cost };
  }
  return best;
}

/**
 * Returns the best round size for the parts of this axis. Returns undefined if there are data on a side of
 * zero that has no parts.
 */
function findPartSize(axis: ValueAxis, { below, above }: Parts): Fit | undefined {
  const { min, max } = axis.requiredRange;
  if ((min < 0 && below === 0) || (max > 0 && above === 0)) return undefined;
  const least = Math.max(below && -min / below, above && max / above);
  if (!(least > 0)) return { partSize: 1, cost: 0 };
  const interval = getFixedTickInterval(axis);
  // If the options fix the tick interval, the size of a part must be a multiple of it.
  const steps = interval
    ? [{ size: interval * countStepsRoundedUp(least, interval), cost: 0 }]
    : listRoundSteps(least, axis);
  const span = max - min;
  return findCheapestStep(steps, ({ size, cost }) => cost + ((below + above) * size) / span - 1);
}

function* listDivisions(axes: readonly ValueAxis[], maxParts: number): Generator<Parts> {
  const hasBelow = axes.some(({ requiredRange }) => requiredRange.min < 0);
  const hasAbove = axes.some(({ requiredRange }) => requiredRange.max > 0);
  for (let parts = Math.max(maxParts - 2, 2); parts <= maxParts; parts++) {
    if (!hasBelow) yield { below: 0, above: parts };
    else if (!hasAbove) yield { below: parts, above: 0 };
    else for (let below = 1; below < parts; below++) yield { below, above: parts - below };
  }
}

function scaleInParts(axis: ValueAxis, { below, above }: Parts, partSize: number): AxisScale {
  const range = {
    min: removeRoundingError(-below * partSize),
    max: removeRoundingError(above * partSize),
  };
  const ticks = ticksWithin(range, getFixedTickInterval(axis) ?? partSize, axis.length);
  const isTooFine = ticks.length === 2 && below + above > 1;
  return { ...range, ticks: isTooFine ? ticksWithin(range, partSize, axis.length) : ticks };
}

/**
 * Scales axes whose ends are not fixed. All of them get the same number of ticks above zero, and the same
 * number below.
 */
function scaleInEqualParts(axes: readonly ValueAxis[]): readonly AxisScale[] {
  const [first] = axes;
  if (!first) return [];
  let best: { parts: Parts; fits: readonly Fit[]; cost: number } | undefined;
  for (const parts of listDivisions(axes, getWantedTickCount(first))) {
    const fits = axes.flatMap((axis) => findPartSize(axis, parts) ?? []);
    if (fits.length < axes.length) continue;
    const ticks = getTickCountCost(first, parts.below + parts.above + 1);
    const cost = fits.reduce((sum, one) => sum + one.cost, ticks);
    if (!best || cost < best.cost) best = { parts, fits, cost };
  }
  const { parts, fits } = best ?? {};
  return axes.map((axis, index) =>
    parts ? scaleInParts(axis, parts, fits?.[index]?.partSize ?? 1) : scaleSingleAxis(axis),
  );
}

/**
 * Scales an axis so that its zero is at the same height as on `leader`, the axis with a fixed end. If its
 * data would then be too flat, the axis is scaled alone.
 */
function alignZeroWith(axis: ValueAxis, leader: AxisScale): AxisScale {
  const [below, above] = [-leader.min, leader.max];
  const { min, max } = axis.requiredRange;
  if (min === 0 && max === 0 && below >= 0 && above >= 0) return { ...leader, ticks: [0] };
  // If `leader` starts or ends at zero, this axis can be scaled alone. Its zero is then at the same end, or
  // its data wouldn't fit anyway.
  if (!(below > 0 && above > 0)) return scaleSingleAxis(axis);
  // The smallest factor by which the ends of `leader` must be multiplied to include the data of this axis.
  const least = Math.max(-min / below, max / above);
  if (max - min < least * (below + above) * MIN_FILLED_SHARE) return scaleSingleAxis(axis);
  const longer = Math.max(below, above);
  const factorFor = (step: number) => (countStepsRoundedUp(least * longer, step) * step) / longer;
  const steps = listRoundSteps((least * (below + above)) / getWantedTickCount(axis), axis);
  const best = findCheapestStep(steps, ({ size, cost }) => {
    const factor = factorFor(size);
    return (
      cost + factor / least - 1 + getTickCountCost(axis, (factor * (below + above)) / size + 1)
    );
  });
  if (!best) return scaleSingleAxis(axis);
  const factor = factorFor(best.partSize);
  const range = {
    min: removeRoundingError(-below * factor),
    max: removeRoundingError(above * factor),
  };
  return { ...range, ticks: ticksWithin(range, best.partSize, axis.length) };
}

/**
 * Returns the length of an axis on one side of zero, divided by the length on the other side, but at most 1.
 */
function getRatioOfSides(side: number, other: number): number {
  return other > 0 ? Math.min(side / other, 1) : Math.sign(side);
}

/** Extends `leader` beyond zero if other axes have data on the other side. Fixed ends don't change. */
function extendForOthers(leader: ValueAxis, others: readonly ValueAxis[]): ValueAxis {
  const { min, max } = leader.requiredRange;
  const below = Math.max(
    ...others.map(({ requiredRange }) => getRatioOfSides(-requiredRange.min, requiredRange.max)),
  );
  const above = Math.max(
    ...others.map(({ requiredRange }) => getRatioOfSides(requiredRange.max, -requiredRange.min)),
  );
  const requiredRange = {
    min: hasFixedMin(leader) ? min : Math.min(min, -below * max),
    max: hasFixedMax(leader) ? max : Math.max(max, -above * min),
  };
  return { ...leader, requiredRange };
}

/** Scales several axes, with their zeros at the same height if possible. Each of them must include zero. */
export function scaleWithSharedZero(axes: readonly ValueAxis[]): readonly AxisScale[] {
  const leader = axes.find(hasFixedMinOrMax);
  if (!leader) return scaleInEqualParts(axes);
  const others = axes.filter((axis) => axis !== leader);
  const leading = scaleSingleAxis(extendForOthers(leader, others));
  return axes.map((axis) => (axis === leader ? leading : alignZeroWith(axis, leading)));
}
