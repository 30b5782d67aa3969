export interface Range {
  readonly min: number;
  readonly max: number;
}

/**
 * Ignores NaN. Returns undefined if no numbers are left. The loop uses an index, because iterators are
 * slower, and charts call this function very often.
 */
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

export function mergeRanges(...ranges: readonly (Range | undefined)[]): Range | undefined {
  return rangeOf(ranges.flatMap((range) => (range ? [range.min, range.max] : [])));
}
