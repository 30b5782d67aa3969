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

export function union(...ranges: readonly (Range | undefined)[]): Range | undefined {
  return rangeOf(ranges.flatMap((range) => (range ? [range.min, range.max] : [])));
}
