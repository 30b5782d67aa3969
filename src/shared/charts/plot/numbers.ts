/** Ticks never need finer places than this, and extreme values would otherwise search for ever. */
const MOST_DECIMALS = 20;
const NEARLY_ZERO = 0.00001;

/** A run of zeros or nines behind the point, as binary fractions leave it: 0.30000000000000004. */
const FRACTION_NOISE = /\.\d+(?:0+|9+)\d?$/;

export function toSignificantDigits(value: number, digits: number): number {
  return Number(value.toPrecision(Math.min(Math.max(digits, 1), 100)));
}

/** Rounds to `precision` significant digits; without one, only binary noise is rounded away. */
export function correctFloat(value: number, precision?: number): number {
  if (Math.abs(value) <= NEARLY_ZERO) return 0;
  if (precision !== undefined) return toSignificantDigits(value, precision);
  const text = String(value);
  return FRACTION_NOISE.test(text) ? toSignificantDigits(value, text.length - 3) : value;
}

/** One unit in the second significant digit. */
function roundingStep(value: number): number {
  return 10 ** (Math.floor(Math.log10(Math.abs(value))) - 1);
}

export function prevRoundValue(value: number, precision: number): number {
  if (Math.abs(value) <= NEARLY_ZERO) return 0;
  const rounded = toSignificantDigits(value, precision);
  if (rounded < value) return rounded;
  const step = roundingStep(rounded);
  return toSignificantDigits((rounded / step - 1) * step, precision);
}

export function nextRoundValue(value: number, precision: number): number {
  if (Math.abs(value) <= NEARLY_ZERO) return 0;
  const rounded = toSignificantDigits(value, precision);
  if (rounded >= value) return rounded;
  const step = roundingStep(rounded);
  return toSignificantDigits((rounded / step + 1) * step, precision);
}

export function numberofIntegers(value: number): number {
  return Math.trunc(Math.abs(value)).toFixed(0).length;
}

export function numberofDecimals(value: number | undefined): number {
  if (value === undefined || !Number.isFinite(value)) return 0;
  let decimals = 0;
  while (decimals < MOST_DECIMALS) {
    const scale = 10 ** decimals;
    if (Math.round(value * scale) / scale === value) break;
    decimals++;
  }
  return decimals;
}

/** What of an axis' configuration decides how finely its ticks are rounded. */
export interface TickIntervalOptions {
  readonly autoTickInterval?: boolean;
  readonly tickInterval?: number;
}

/** How many significant digits the ticks between `min` and `max` are rounded to. */
export function getPrecision(
  max: number,
  min: number,
  seriesPrecision: number | undefined,
  fixed: boolean,
  axis: TickIntervalOptions,
): number {
  const given = fixed ? undefined : seriesPrecision;
  const maxDecimals = given ?? numberofDecimals(max);
  const minDecimals = given ?? numberofDecimals(min);
  const hasInterval = axis.autoTickInterval === false;
  const intervalDecimals = hasInterval ? numberofDecimals(axis.tickInterval) : 0;
  const decimals = Math.max(maxDecimals, minDecimals, intervalDecimals);
  const isShort = numberofIntegers(Math.abs(max - min) || max) === 1;
  if (!(decimals > 0 && (fixed || hasInterval || isShort))) return 2;

  const maxIntegers = Math.abs(max) < 1 ? 0 : numberofIntegers(max);
  const intervalDigits = hasInterval
    ? intervalDecimals + numberofIntegers(axis.tickInterval ?? 0)
    : 0;
  return Math.max(maxIntegers + maxDecimals, minDecimals + numberofIntegers(min), intervalDigits);
}
