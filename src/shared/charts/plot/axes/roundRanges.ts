import type { Range } from "../../range.ts";
import { toSignificantDigits } from "../numbers.ts";
import { createArrayFromRange, givenInterval, isTooFine, type ZeroCounts } from "./spread.ts";
import { isFixedAtEnd, isFixedAtStart, type ValueAxis } from "./valueAxis.ts";
import { countsOf, wantedTicks, type ZeroSplit } from "./zeroAlignment.ts";

/**
 * Ticks are spread evenly over whatever range an axis has, so the range decides whether they are
 * round numbers. Here the range is chosen such that they are, with little empty space.
 */

/** Round steps, in tenths of a power of ten, with what it costs to read them. */
const ROUND_STEPS: readonly (readonly [tenths: number, cost: number])[] = [
  [10, 0],
  [15, 0.2],
  [20, 0],
  [25, 0.03],
  [30, 0.15],
  [40, 0.1],
  [50, 0],
  [60, 0.2],
  [80, 0.2],
];
const COST_OF_ONE_TICK_MORE_OR_LESS = 0.06;
/** Where somebody asked for so many. */
const COST_OF_ANOTHER_AMOUNT = 1;
const COST_OF_TWO_TICKS = 0.3;
/** Ranges that leave more than half of the axis empty are the last resort. */
const MOST_WASTE = 1;
/** A shared division of several axes this good need not be improved. */
const GOOD_COST = 0.15;
const DIGITS = 12;

interface Step {
  readonly size: number;
  readonly cost: number;
  /** A multiple without the noise that multiplying fractions leaves. */
  readonly times: (factor: number) => number;
}

interface Candidate {
  readonly step: Step;
  readonly min: number;
  readonly max: number;
  /** Share of the data's range that stays empty. */
  readonly waste: number;
  readonly cost: number;
}

export interface RoundRange extends Range {
  /** The ticks themselves, where the usual rounding would merge neighbours. */
  readonly positions?: readonly number[];
  readonly count: number;
}

function exact(value: number): number {
  return toSignificantDigits(value, DIGITS);
}

function roundStep(tenths: number, power: number, cost: number): Step {
  const times = (factor: number) =>
    power > 0 ? tenths * factor * 10 ** (power - 1) : (tenths * factor) / 10 ** (1 - power);
  return { size: times(1), cost, times };
}

function givenStep(size: number): Step {
  return { size, cost: 0, times: (factor) => exact(size * factor) };
}

/** Round steps from a little below `least` to some ten times as much. */
function stepsFrom(least: number, onlyWhole: boolean): Step[] {
  const power = Math.floor(Math.log10(least));
  return [power, power + 1]
    .flatMap((at) => ROUND_STEPS.map(([tenths, cost]) => roundStep(tenths, at, cost)))
    .filter(({ size }) => size >= least * 0.999 && !(onlyWhole && !Number.isInteger(size)));
}

function tickCountOf({ min, max, step }: Candidate): number {
  return Math.round((max - min) / step.size) + 1;
}

function ticksOf(candidate: Candidate): number[] {
  const { min, step } = candidate;
  const first = Math.round(min / step.size);
  return Array.from({ length: tickCountOf(candidate) }, (_, index) => step.times(first + index));
}

/** Whether the ticks over this range fall on the multiples of the step, with room for all labels. */
function fits(axis: ValueAxis, candidate: Candidate, zeroCounts?: ZeroCounts): boolean {
  const ticks = ticksOf(candidate);
  const spread = { count: ticks.length, several: zeroCounts !== undefined, zeroCounts };
  const positions = [...new Set(createArrayFromRange(candidate, axis, spread).positions)];
  if (positions.length !== ticks.length) return false;
  return ticks.every(
    (tick, index) => Math.abs(tick - (positions[index] ?? 0)) < candidate.step.size / 1000,
  );
}

/** Whether lines and labels at the outermost values stay inside. */
function hasRoom({ series, length }: ValueAxis, { min, max }: Candidate): boolean {
  const pixelsPerUnit = length / (max - min);
  return series.every(({ data, lineWidth, labelAtMin, labelAtMax }) => {
    if (!data) return true;
    const below = data.min < 0 ? labelAtMin : 0;
    return (
      (data.min - min) * pixelsPerUnit >= lineWidth / 2 + below &&
      (max - data.max) * pixelsPerUnit >= lineWidth / 2 + labelAtMax
    );
  });
}

function byCost(a: Candidate, b: Candidate): number {
  return a.cost - b.cost;
}

function costOfTicks({ options }: ValueAxis, difference: number): number {
  const cost = options.tickAmount ? COST_OF_ANOTHER_AMOUNT : COST_OF_ONE_TICK_MORE_OR_LESS;
  return Math.abs(difference) * cost;
}

function candidatesFor(axis: ValueAxis, count: number, interval: number | undefined): Candidate[] {
  const range = axis.extremes;
  const onlyWhole = !axis.options.allowDecimals;
  const span = range.max - range.min;
  const steps = interval ? [givenStep(interval)] : stepsFrom(span / count, onlyWhole);
  return steps
    .flatMap((step) => {
      const first = Math.floor(range.min / step.size + 1e-9);
      const last = Math.max(Math.ceil(range.max / step.size - 1e-9), first + 1);
      const ends = [last, last + 1].map((end) => [first, end] as const);
      // A given step cannot give way to one that leaves room below the data.
      const lower =
        interval && first !== 0 ? ends.map(([start, end]) => [start - 1, end] as const) : [];
      return [...ends, ...lower].map(([start, end]) => {
        const ticks = end - start + 1;
        const [min, max] = [step.times(start), step.times(end)];
        const waste = (max - min) / span - 1;
        const difference = costOfTicks(axis, ticks - count);
        const few = ticks === 2 ? COST_OF_TWO_TICKS : 0;
        return { step, min, max, waste, cost: step.cost + waste + difference + few };
      });
    })
    .sort(byCost);
}

/** The range for one axis on its own; nothing when no round one fits. */
export function roundRange(axis: ValueAxis): RoundRange | undefined {
  const { extremes } = axis;
  if (!(extremes.max > extremes.min)) return undefined;
  const interval = givenInterval(axis);
  if (interval && isTooFine(interval, extremes, axis)) return undefined;
  const wanted = wantedTicks(axis);
  const candidates = candidatesFor(axis, wanted, interval);
  const usual = candidates.find((candidate) => fits(axis, candidate));
  const isGood = usual && usual.waste <= MOST_WASTE && tickCountOf(usual) > wanted / 2;
  const exact = isGood ? undefined : candidates.find((one) => hasRoom(axis, one));
  const found = exact ?? usual;
  if (!found) return undefined;
  const range = { min: found.min, max: found.max, count: tickCountOf(found) };
  return exact ? { ...range, positions: ticksOf(exact) } : range;
}

/** Round steps between ends of which at least one is fixed; the other one may move out. */
export function roundFixedRange(axis: ValueAxis): RoundRange | undefined {
  const { extremes, options } = axis;
  const min = options.scaleAtZero ? Math.min(extremes.min, 0) : extremes.min;
  const max = options.scaleAtZero ? Math.max(extremes.max, 0) : extremes.max;
  if (!(max > min) || options.autoTickInterval === false) return undefined;
  const wanted = wantedTicks(axis);
  const isStartFixed = isFixedAtStart(axis) || min === 0;
  const isEndFixed = isFixedAtEnd(axis) || max === 0;
  const candidates = stepsFrom((max - min) / wanted, !options.allowDecimals).flatMap((step) => {
    const intervals = Math.ceil((max - min) / step.size - 1e-9);
    const reach = step.times(intervals);
    const waste = reach / (max - min) - 1;
    if (intervals < 2 || (isStartFixed && isEndFixed && waste > 1e-9)) return [];
    const ends = isStartFixed ? { min, max: exact(min + reach) } : { min: exact(max - reach), max };
    const difference = costOfTicks(axis, intervals + 1 - wanted);
    return { step, ...ends, waste, cost: step.cost + waste + difference };
  });
  const found = candidates.sort(byCost).find((candidate) => isEven(axis, candidate));
  return found && { min: found.min, max: found.max, count: tickCountOf(found) };
}

/** Whether rounding leaves the ticks between fixed ends at equal distances. */
function isEven(axis: ValueAxis, candidate: Candidate): boolean {
  const { min, max, step } = candidate;
  const scaled = { ...axis, extremes: { min, max } };
  const spread = { count: tickCountOf(candidate), several: false };
  const { positions } = createArrayFromRange(candidate, scaled, spread);
  return positions.every(
    (at, index) => Math.abs(at - (min + index * step.size)) < step.size / 1000,
  );
}

function alignedCandidate(axis: ValueAxis, counts: ZeroCounts): Candidate | undefined {
  const { min, max } = axis.extremes;
  const below = min < 0 ? counts.below : 0;
  if ((min < 0 && below === 0) || (max > 0 && counts.above === 0)) return undefined;
  const least = Math.max(below && -min / below, counts.above && max / counts.above);
  if (!(least > 0)) return undefined;
  return stepsFrom(least, !axis.options.allowDecimals)
    .map((step) => {
      const [start, end] = [step.times(-counts.below) || 0, step.times(counts.above)];
      const waste = step.size / least - 1;
      return { step, min: start, max: end, waste, cost: step.cost + waste };
    })
    .sort(byCost)
    .find((candidate) => fits(axis, candidate, counts));
}

export interface AlignedRanges {
  readonly ranges: readonly Range[];
  readonly counts: ZeroCounts;
}

/** Ranges with equally many round steps above and below zero for all axes of a chart. */
export function alignedRoundRanges(
  axes: readonly ValueAxis[],
  split: ZeroSplit,
): AlignedRanges | undefined {
  const [first] = axes;
  if (!first) return undefined;
  const wanted = wantedTicks(first);
  let best: (AlignedRanges & { readonly cost: number }) | undefined;
  for (const ticks of [wanted, wanted - 1, wanted + 1]) {
    const counts = countsOf(split, ticks);
    const ranges = axes.flatMap((axis) => alignedCandidate(axis, counts) ?? []);
    if (ranges.length < axes.length) continue;
    const difference = Math.abs(ticks - wanted) * COST_OF_ONE_TICK_MORE_OR_LESS;
    const cost = ranges.reduce((sum, range) => sum + range.cost, difference);
    if (!best || cost < best.cost) best = { ranges, counts, cost };
    if (best.cost <= GOOD_COST * axes.length) break;
  }
  return best;
}
