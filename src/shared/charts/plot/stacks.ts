import { type ChartOptions, isPointRecord } from "../options.ts";
import type { PointRanges, Series } from "./series.ts";

/**
 * Returns where the steps of a waterfall start and end. Each step starts at the end of the previous one, a
 * sum starts at zero.
 */
export function stackWaterfallSteps({ ys, data }: Pick<Series, "ys" | "data">): PointRanges {
  let total = 0;
  const from: number[] = [];
  const to: number[] = [];
  data.forEach((point, index) => {
    const isSum = isPointRecord(point) && point.isSum === true;
    const value = ys[index] ?? Number.NaN;
    from.push(isSum ? 0 : total);
    if (!isSum && !Number.isNaN(value)) total += value;
    to.push(isSum || !Number.isNaN(value) ? total : Number.NaN);
  });
  return { from, to };
}

function isStacked({ options, type }: Series): boolean {
  if (type.stacking === "shares") return options.stacking === "percent";
  const isWanted = options.stacking === "normal" || options.stacking === "percent";
  return isWanted && type.stacking === "piled";
}

/** Series with the same key are stacked on each other. These are the series of the same type and axis. */
function stackKey({ type, yAxis }: Series): string {
  return `${type.names[0]} ${yAxis}`;
}

/** Returns the sum of the absolute values at each `x`. An `x` without values has no sum. */
function sumByX(allSeries: readonly Series[]): Map<number, number> {
  const sums = new Map<number, number>();
  for (const { xs, ys } of allSeries) {
    xs.forEach((x, index) => {
      const value = ys[index] ?? Number.NaN;
      if (!Number.isNaN(value)) sums.set(x, (sums.get(x) ?? 0) + Math.abs(value));
    });
  }
  return sums;
}

/** Returns the values in percent of the sums. If a sum is 0, the share is NaN. */
function toShares({ xs, ys }: Series, sums: ReadonlyMap<number, number>): number[] {
  return xs.map((x, index) => ((ys[index] ?? Number.NaN) / (sums.get(x) || Number.NaN)) * 100);
}

/** Replaces values by their shares in percent, without stacking the series. */
function toPercentages(allSeries: readonly Series[]): readonly Series[] {
  const sums = sumByX(allSeries);
  // If all values are 0, they have no shares. Show the zeros instead.
  if (![...sums.values()].some(Boolean)) return allSeries;
  return allSeries.map((series) => ({
    ...series,
    ys: toShares(series, sums),
    originalValues: series.ys,
  }));
}

function stackValues(stackedSeries: readonly Series[]): Series[] {
  const scaledSeries =
    stackedSeries[0]?.options.stacking === "percent" ? toPercentages(stackedSeries) : stackedSeries;
  const sums = sumByX(scaledSeries);
  // Where the next value of a stack starts, for each `x`. Negative columns are stacked downwards from zero,
  // but negative areas are not.
  const above = new Map<number, number>();
  const below = new Map<number, number>();
  return stackedSeries.map((series, order) => {
    const { hasColumns } = series.type;
    const heights = scaledSeries[order]?.ys ?? [];
    const from: number[] = [];
    const to: number[] = [];
    series.xs.forEach((x, index) => {
      const height = heights[index] ?? Number.NaN;
      const endsByX = hasColumns && height < 0 ? below : above;
      const start = endsByX.get(x) ?? 0;
      const end = start + (height || 0);
      endsByX.set(x, end);
      from.push(start);
      // An area has a gap only if all areas of the stack have no value here. Otherwise, a missing value
      // counts as 0.
      const isGap = hasColumns ? Number.isNaN(series.ys[index]) : !sums.has(x);
      to.push(isGap ? Number.NaN : end);
    });
    return { ...series, valueRanges: { from, to } };
  });
}

/** The option `index` determines the order of series in a stack. */
function sortByIndex(series: readonly Series[]): Series[] {
  const orderOf = ({ options, index }: Series) => options.index ?? index;
  return series.toSorted((one, other) => orderOf(one) - orderOf(other));
}

/**
 * Stacks the series for which the options request it. The last visible series is next to the axis, unless the
 * axis has `reversedStacks: false`.
 */
export function stackSeries(
  allSeries: readonly Series[],
  options: ChartOptions,
): readonly Series[] {
  if (!allSeries.some(isStacked)) return allSeries;
  const groups = new Map<string, Series[]>();
  for (const series of sortByIndex(allSeries)) {
    if (!series.visible || !isStacked(series)) continue;
    const key = stackKey(series);
    groups.set(key, [...(groups.get(key) ?? []), series]);
  }
  const stacked = new Map<number, Series>();
  for (const members of groups.values()) {
    const axis = options.yAxis?.[members[0]?.yAxis ?? 0];
    const ordered = axis?.reversedStacks === false ? members : members.toReversed();
    const stackGroup = members[0]?.type.stacking === "shares" ? toPercentages : stackValues;
    for (const series of stackGroup(ordered)) stacked.set(series.index, series);
  }
  return allSeries.map((series) => stacked.get(series.index) ?? series);
}
