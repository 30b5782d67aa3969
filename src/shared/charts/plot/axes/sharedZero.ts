import { removeRoundingError } from "../../../core/numbers.ts";
import { stepsRoundedUp, ticksWithin } from "../../ticks.ts";
import { costOfTicks, roundStepsFrom, type Step, wantedTicks } from "./roundSteps.ts";
import { scaleSingleAxis } from "./scaleSingleAxis.ts";
import {
  getFixedInterval,
  isFixedAtEnd,
  isFixedAtStart,
  isFixedRange,
  type Scale,
  type ValueAxis,
} from "./valueAxis.ts";

/** An axis doesn't share its zero with the others if its data would then fill less than this share of it. */
const MIN_FILLED_SHARE = 0.2;

/**
 * The number of equal parts below and above zero. All axes have the same number, so that their zeros and
 * ticks are at the same heights.
 */
interface Parts {
  readonly below: number;
  readonly above: number;
}

interface Fit {
  /** The value of one part of the axis. */
  readonly part: number;
  readonly cost: number;
}

function cheapest(steps: readonly Step[], costOf: (step: Step) => number): Fit | undefined {
  let best: Fit | undefined;
  for (const step of steps) {
    const cost = costOf(step);
    if (!best || cost < best.cost) best = { part: step.size, cost };
  }
  return best;
}

/** Returns the best round value for the parts with which all data fit on the axis. */
function fitParts(axis: ValueAxis, { below, above }: Parts): Fit | undefined {
  const { min, max } = axis.reach;
  if ((min < 0 && below === 0) || (max > 0 && above === 0)) return undefined;
  const least = Math.max(below && -min / below, above && max / above);
  if (!(least > 0)) return { part: 1, cost: 0 };
  const interval = getFixedInterval(axis);
  // If the options set a tick interval, the ticks divide the parts further.
  const steps = interval
    ? [{ size: interval * stepsRoundedUp(least, interval), cost: 0 }]
    : roundStepsFrom(least, axis);
  const span = max - min;
  return cheapest(steps, ({ size, cost }) => cost + ((below + above) * size) / span - 1);
}

function* divisionsFor(axes: readonly ValueAxis[], wanted: number): Generator<Parts> {
  const hasBelow = axes.some(({ reach }) => reach.min < 0);
  const hasAbove = axes.some(({ reach }) => reach.max > 0);
  for (let parts = Math.max(wanted - 2, 2); parts <= wanted; parts++) {
    if (!hasBelow) yield { below: 0, above: parts };
    else if (!hasAbove) yield { below: parts, above: 0 };
    else for (let below = 1; below < parts; below++) yield { below, above: parts - below };
  }
}

function scaleInParts(axis: ValueAxis, { below, above }: Parts, part: number): Scale {
  const range = { min: removeRoundingError(-below * part), max: removeRoundingError(above * part) };
  const ticks = ticksWithin(range, getFixedInterval(axis) ?? part, axis.length);
  const isTooFine = ticks.length === 2 && below + above > 1;
  return { ...range, positions: isTooFine ? ticksWithin(range, part, axis.length) : ticks };
}

/** Scales axes whose ends are not fixed. All get the same number of round parts above and below zero. */
function scaleInEqualParts(axes: readonly ValueAxis[]): readonly Scale[] {
  const [first] = axes;
  if (!first) return [];
  let best: { parts: Parts; fits: readonly Fit[]; cost: number } | undefined;
  for (const parts of divisionsFor(axes, wantedTicks(first))) {
    const fits = axes.flatMap((axis) => fitParts(axis, parts) ?? []);
    if (fits.length < axes.length) continue;
    const ticks = costOfTicks(first, parts.below + parts.above + 1);
    const cost = fits.reduce((sum, one) => sum + one.cost, ticks);
    if (!best || cost < best.cost) best = { parts, fits, cost };
  }
  const { parts, fits } = best ?? {};
  return axes.map((axis, index) =>
    parts ? scaleInParts(axis, parts, fits?.[index]?.part ?? 1) : scaleSingleAxis(axis),
  );
}

/**
 * Scales an axis so that its zero is at the same height as the leader's. The leader is an axis with a fixed
 * end. If that makes the data too flat, the axis is scaled alone.
 */
function alignZeroWith(axis: ValueAxis, leader: Scale): Scale {
  const [below, above] = [-leader.min, leader.max];
  const { min, max } = axis.reach;
  if (min === 0 && max === 0 && below >= 0 && above >= 0) return { ...leader, positions: [0] };
  // The leader shows only one side of zero. The other axes then have their zero at the same end anyway, or
  // their data don't fit.
  if (!(below > 0 && above > 0)) return scaleSingleAxis(axis);
  // How many times larger the leader's range would have to be for these data.
  const least = Math.max(-min / below, max / above);
  if (max - min < least * (below + above) * MIN_FILLED_SHARE) return scaleSingleAxis(axis);
  const longer = Math.max(below, above);
  const factorFor = (step: number) => (stepsRoundedUp(least * longer, step) * step) / longer;
  const steps = roundStepsFrom((least * (below + above)) / wantedTicks(axis), axis);
  const best = cheapest(steps, ({ size, cost }) => {
    const factor = factorFor(size);
    return cost + factor / least - 1 + costOfTicks(axis, (factor * (below + above)) / size + 1);
  });
  if (!best) return scaleSingleAxis(axis);
  const factor = factorFor(best.part);
  const range = {
    min: removeRoundingError(-below * factor),
    max: removeRoundingError(above * factor),
  };
  return { ...range, positions: ticksWithin(range, best.part, axis.length) };
}

/** Returns the size of one side of zero in relation to the other side, but at most 1. */
function shareBeside(side: number, other: number): number {
  return other > 0 ? Math.min(side / other, 1) : Math.sign(side);
}

/** Extends those ends of the leader that are not fixed, if the other axes have data on that side of zero. */
function extendForOthers(leader: ValueAxis, others: readonly ValueAxis[]): ValueAxis {
  const { min, max } = leader.reach;
  const below = Math.max(...others.map(({ reach }) => shareBeside(-reach.min, reach.max)));
  const above = Math.max(...others.map(({ reach }) => shareBeside(reach.max, -reach.min)));
  const reach = {
    min: isFixedAtStart(leader) ? min : Math.min(min, -below * max),
    max: isFixedAtEnd(leader) ? max : Math.max(max, -above * min),
  };
  return { ...leader, reach };
}

/** Scales axes that all include zero. If possible, their zeros are at the same height. */
export function scaleWithSharedZero(axes: readonly ValueAxis[]): readonly Scale[] {
  const leader = axes.find(isFixedRange);
  if (!leader) return scaleInEqualParts(axes);
  const others = axes.filter((axis) => axis !== leader);
  const leading = scaleSingleAxis(extendForOthers(leader, others));
  return axes.map((axis) => (axis === leader ? leading : alignZeroWith(axis, leading)));
}
