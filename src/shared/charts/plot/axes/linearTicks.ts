import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import { correctFloat, getPrecision, toSignificantDigits } from "../numbers.ts";

/** As many digits as a number keeps whatever was added up to it. */
const SAFE_DIGITS = 15;
const ALWAYS_ALLOWED_TICKS = 200;
const ROUND_STEPS = [1, 2, 2.5, 5, 10];

export interface LinearTicks {
  readonly positions: readonly number[];
  readonly endOnTick?: boolean;
}

/** The next 1, 2, 2.5 or 5 times a power of ten. */
export function roundStep(step: number): number {
  if (!(step > 0) || !Number.isFinite(step)) return 1;
  const power = 10 ** Math.floor(Math.log10(step));
  const factor = ROUND_STEPS.find((round) => round * power >= step * (1 - 1e-9)) ?? 10;
  return toSignificantDigits(factor * power, SAFE_DIGITS);
}

/** Adds the interval; where rounding would lead back to an earlier tick, without rounding. */
function advance(position: number, interval: number, precision: number | undefined): number {
  const next = correctFloat(position + interval, precision);
  return next > position ? next : toSignificantDigits(position + interval, SAFE_DIGITS);
}

function ends(interval: number, { min, max }: Range, options: ValueAxisOptions): Range {
  const start = Math.floor(min / interval) * interval;
  const end = Math.ceil(max / interval) * interval;
  const startsAtMin = options.autoMin === false;
  const endsAtMax = options.autoMax === false;
  if (!startsAtMin && !endsAtMax) return { min: correctFloat(start), max: correctFloat(end) };
  return { min: startsAtMin ? min : start, max: endsAtMax ? max : end };
}

/** Multiples of the interval over the range, and the ends themselves where they are fixed. */
export function getLinearTickPositions(
  interval: number,
  range: Range,
  options: ValueAxisOptions,
): LinearTicks {
  const { min: first, max: last } = ends(interval, range, options);
  const isFixedAtEnd = options.autoMax === false;
  const isFixed = isFixedAtEnd || options.autoMin === false;
  let precision = isFixed ? getPrecision(last, first, undefined, true, options) : undefined;
  if (correctFloat(first + interval) === first) precision = 20;
  if (range.min === range.max) return { positions: [range.min] };

  const positions: number[] = [];
  let position = first;
  while (position <= last) {
    positions.push(position);
    const next = advance(position, interval, precision);
    if (next <= position) break;
    position = next;
  }
  if ((isFixedAtEnd || position > last) && !positions.includes(last)) positions.push(last);
  return options.autoTickInterval === false && !isFixedAtEnd
    ? { positions, endOnTick: false }
    : { positions };
}

/** Ticks for an axis of so many pixels; only its ends where the interval is far too small. */
export function linearTicks(
  interval: number,
  range: Range,
  length: number,
  options: ValueAxisOptions,
): LinearTicks {
  const usable = interval > 0 ? interval : roundStep(range.max - range.min);
  const count = (range.max - range.min) / usable;
  if (count > Math.max(2 * length, ALWAYS_ALLOWED_TICKS))
    return { positions: [range.min, range.max] };
  const ticks = getLinearTickPositions(usable, range, options);
  const [first, last] = [ticks.positions[0], ticks.positions.at(-1)];
  if (ticks.positions.length <= length || first === undefined || last === undefined) return ticks;
  return { ...ticks, positions: first === last ? [first] : [first, last] };
}

export interface Trimming {
  readonly startOnTick: boolean;
  readonly endOnTick: boolean;
  readonly dontPopStart?: boolean;
  readonly dontPopEnd?: boolean;
}

export interface Scale extends Range {
  readonly positions: readonly number[];
}

/** Moves the ends of an axis to its outer ticks, or drops the ticks that lie beyond its ends. */
export function trimTicks(positions: readonly number[], range: Range, trimming: Trimming): Scale {
  const first = positions[0];
  const last = positions.at(-1);
  if (first === undefined || last === undefined) return { ...range, positions: [] };
  const min = trimming.startOnTick ? first : range.min;
  const max = trimming.endOnTick ? last : range.max;
  const keepsStart = trimming.startOnTick || trimming.dontPopStart !== undefined;
  const keepsEnd = trimming.endOnTick || trimming.dontPopEnd !== undefined;
  const kept = positions.filter((at) => (keepsStart || at >= min) && (keepsEnd || at <= max));
  return { min, max, positions: kept.length > 0 ? kept : [(first + last) / 2] };
}
