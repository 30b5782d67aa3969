export interface Range {
  readonly min: number;
  readonly max: number;
}

/** Without those that are no numbers. Each chart asks for it again and again: an iterator would cost more. */
export function rangeOf(values: readonly number[]): Range | undefined {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (let index = 0; index < values.length; index++) {
    const value = values[index] ?? Number.NaN;
    if (value < min) min = value;
    if (value > max) max = value;
  }
  return min <= max ? { min, max } : undefined;
}

/** Of all their ends: one may be no number, and a padding below zero may put the larger one first. */
export function union(...ranges: readonly (Range | undefined)[]): Range | undefined {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const range of ranges) {
    if (!range) continue;
    const { min: one, max: other } = range;
    if (one < min) min = one;
    if (one > max) max = one;
    if (other < min) min = other;
    if (other > max) max = other;
  }
  return min <= max ? { min, max } : undefined;
}
