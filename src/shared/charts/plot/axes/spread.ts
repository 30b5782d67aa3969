import { type Range, union } from "../../range.ts";
import { correctFloat, getPrecision, prevRoundValue } from "../numbers.ts";
import {
  calculatePlotBandRange,
  calculatePlotLineRange,
  dataLabelPadding,
  type PaddedRange,
} from "./labelPadding.ts";
import { isFixedAtEnd, isFixedAtStart, isFixedRange, type ValueAxis } from "./valueAxis.ts";

/** Tick positions of a value axis, and what they settle about its ends. */
export interface TickPlan extends Omit<PaddedRange, "min" | "max"> {
  readonly positions: readonly number[];
}

/** How many ticks lie below and above zero on every axis of a chart. */
export interface ZeroCounts {
  readonly below: number;
  readonly above: number;
}

export interface SpreadOptions {
  readonly count: number;
  /** More than one value axis shows. */
  readonly several: boolean;
  readonly zeroCounts?: ZeroCounts | undefined;
}

/** More positions than this can neither be read nor drawn. */
const MOST_POSITIONS = 200;

/** The coarsest precision among the series; not a number when a later series has none. */
function seriesPrecision(axis: ValueAxis): number | undefined {
  const given = axis.series.map((series) => series.precision);
  const first = given.findIndex((precision) => precision !== undefined);
  if (first < 0) return undefined;
  return Math.min(...given.slice(first).map((precision) => precision ?? Number.NaN));
}

function precisionOf(axis: ValueAxis): number {
  const max = isFixedAtEnd(axis) ? axis.extremes.max : axis.data.max;
  const min = isFixedAtStart(axis) ? axis.extremes.min : axis.data.min;
  return getPrecision(max, min, seriesPrecision(axis), isFixedRange(axis), axis.options);
}

function wholeStep(step: number): number {
  return Math.max(Math.round(step), 1);
}

/** Multiples of `step` from 0 up to, not including, `end`. */
function multiples(step: number, end: number, precision: number): number[] {
  const positions: number[] = [];
  for (let at = 0; at < end && positions.length < MOST_POSITIONS; at += step) {
    positions.push(correctFloat(at, precision));
  }
  return positions;
}

function pushOut(end: number, count: number): number {
  return end !== 0 && Math.abs(end) < count ? Math.sign(end) * count : end;
}

/** Ticks counted from zero in both directions, as many as the chart's other axes have. */
function spreadFromZero(
  range: Range,
  counts: ZeroCounts,
  precision: number,
  decimals: boolean,
): number[] {
  const { below, above } = counts;
  let { min, max } = range;
  if (!decimals) {
    min = Math.floor(min);
    max = Math.ceil(max);
    if (below !== 0 && above !== 0) {
      min = pushOut(min, below);
      max = pushOut(max, above);
    }
  }
  const positions: number[] = [];
  if (below > 0) {
    const exact = Math.abs(min / below);
    const step = decimals ? exact || 1 : wholeStep(exact);
    const lower = multiples(step, -min, precision).map((position) => 0 - position);
    positions.push(correctFloat(min, precision), ...lower.reverse());
  }
  if (above > 0) {
    const exact = max / above;
    const step = decimals && exact > 0 ? exact : wholeStep(exact);
    positions.push(...multiples(step, max, precision));
  }
  return withEnd(positions, max, precision);
}

function withEnd(positions: number[], max: number, precision: number | undefined): number[] {
  const end = precision === undefined ? max : correctFloat(max, precision);
  return positions.includes(end) ? positions : [...positions, end];
}

/** Puts a tick at zero in place of the one that lies nearest to it. */
function moveNearestToZero(positions: number[]): void {
  const distances = positions.map(Math.abs);
  const nearest = distances.indexOf(Math.min(...distances));
  const position = positions[nearest] ?? 0;
  if (nearest === 1 && positions.length === 2 && position > 0) positions[0] = 0;
  if (nearest === 0 && position < 0) positions[1] = 0;
  else positions[nearest] = 0;
}

/** The distance of ticks that somebody chose. */
export function givenInterval({ options }: ValueAxis): number | undefined {
  const { autoTickInterval, tickInterval = 0 } = options;
  const isUsable = tickInterval > 0 && Number.isFinite(tickInterval);
  return autoTickInterval === false && isUsable ? tickInterval : undefined;
}

/** An interval chosen for few data may be far too small for many: there would be a tick on each pixel. */
export function isTooFine(interval: number, { min, max }: Range, { length }: ValueAxis): boolean {
  return (max - min) / interval >= length;
}

function wholeEvenStep(step: number): number {
  return Math.abs(step) < 1 ? Math.sign(step) : Math.round(step);
}

function evenPositions(axis: ValueAxis, range: Range, step: number, precision: number): number[] {
  const isCapped = isFixedAtEnd(axis);
  const end = isCapped ? range.max : correctFloat(range.max, precision);
  // Rounding can move the end of large numbers that hardly differ far away from them.
  const readable = Math.max(axis.length, MOST_POSITIONS);
  const most = Math.min(Math.ceil((end - range.min) / step) + 1, readable);
  const positions: number[] = [];
  for (let at = range.min; at <= end && positions.length < most; at += step) {
    const rounded = correctFloat(at, precision);
    const isAboveStart = at === range.min && rounded > at;
    positions.push(
      isAboveStart ? prevRoundValue(at, precision) : isCapped ? Math.min(rounded, end) : rounded,
    );
  }
  return positions;
}

function spreadEvenly(axis: ValueAxis, range: Range, count: number, precision: number): TickPlan {
  const { options } = axis;
  const decimals = options.allowDecimals === true;
  let { min, max } = range;
  if (!decimals) {
    min = Math.floor(min);
    max = Math.ceil(max);
  }
  const interval = givenInterval(axis);
  if (interval && isTooFine(interval, { min, max }, axis)) return { positions: [min, max] };
  const isAnchored = interval !== undefined && !isFixedRange(axis);
  if (isAnchored && min <= 0) min = interval * Math.floor(min / interval) || 0;
  const exact = interval ?? (max - min) / (count - 1);
  const step = decimals ? exact : wholeEvenStep(exact);

  const positions = evenPositions(axis, { min, max }, step, precision);
  if (options.scaleAtZero && count > 3) moveNearestToZero(positions);
  const all = withEnd(positions, max, isFixedRange(axis) ? undefined : precision);
  return isAnchored && min > 0 ? { positions: all, startOnTick: true } : { positions: all };
}

/** Spreads ticks over a range: evenly, or from zero when several axes share their zero line. */
export function createArrayFromRange(
  range: Range,
  axis: ValueAxis,
  spread: SpreadOptions,
): TickPlan {
  const { count, several, zeroCounts } = spread;
  const atZero = Boolean(axis.options.scaleAtZero);
  const precision = precisionOf(axis);
  let reach: PaddedRange = atZero
    ? { min: Math.min(range.min, 0), max: Math.max(range.max, 0) }
    : range;
  if (reach.min === reach.max) return { positions: [reach.min] };

  if (!isFixedRange(axis)) {
    const { options } = axis;
    const marked = union(reach, calculatePlotLineRange(options), calculatePlotBandRange(options));
    reach = dataLabelPadding(marked ?? reach, axis, { several, precision });
  }
  const { min, max, ...ends } = reach;
  if (min === 0 && max === 0) return { positions: [0] };

  const decimals = axis.options.allowDecimals === true;
  if (atZero && several && zeroCounts) {
    return { positions: spreadFromZero(reach, zeroCounts, precision, decimals), ...ends };
  }
  return { ...ends, ...spreadEvenly(axis, reach, count, precision) };
}
