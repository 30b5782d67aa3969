export interface Range {
  readonly min: number;
  readonly max: number;
}

export function rangeOf(values: Iterable<number>): Range | undefined {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const value of values) {
    if (value < min) min = value;
    if (value > max) max = value;
  }
  return min <= max ? { min, max } : undefined;
}

export function union(...ranges: readonly (Range | undefined)[]): Range | undefined {
  return rangeOf(ranges.flatMap((range) => (range ? [range.min, range.max] : [])));
}
