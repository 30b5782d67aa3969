import { type ChartOptions, isPointRecord } from "../options.ts";
import type { Series, Stretches } from "./series.ts";

/** Each step starts where the one before ended; a sum starts at zero again. */
export function steps({ ys, data }: Pick<Series, "ys" | "data">): Stretches {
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

/** Series of one kind on one axis stand on each other. */
function stackKey({ type, yAxis }: Series): string {
  return `${type.names[0]} ${yAxis}`;
}

/** Sums of the absolute values at each x where there are any. */
function totals(members: readonly Series[]): Map<number, number> {
  const sums = new Map<number, number>();
  for (const { xs, ys } of members) {
    xs.forEach((x, index) => {
      const value = ys[index] ?? Number.NaN;
      if (!Number.isNaN(value)) sums.set(x, (sums.get(x) ?? 0) + Math.abs(value));
    });
  }
  return sums;
}

/** The values of a series in percent of those sums. Nothing has a share in zero. */
function sharesOf({ xs, ys }: Series, sums: ReadonlyMap<number, number>): number[] {
  return xs.map((x, index) => ((ys[index] ?? Number.NaN) / (sums.get(x) || Number.NaN)) * 100);
}

/** Each from zero: nobody would see that a line stands on another. */
function shareOut(members: readonly Series[]): readonly Series[] {
  const sums = totals(members);
  // Without any value, the zeros are all that there is to see.
  if (![...sums.values()].some(Boolean)) return members;
  return members.map((series) => ({ ...series, ys: sharesOf(series, sums), values: series.ys }));
}

function pile(members: readonly Series[]): Series[] {
  const drawn = members[0]?.options.stacking === "percent" ? shareOut(members) : members;
  const sums = totals(drawn);
  // Columns below zero hang from it, while areas flow into each other.
  const above = new Map<number, number>();
  const below = new Map<number, number>();
  return members.map((series, order) => {
    const { hasColumns } = series.type;
    const heights = drawn[order]?.ys ?? [];
    const from: number[] = [];
    const to: number[] = [];
    series.xs.forEach((x, index) => {
      const height = heights[index] ?? Number.NaN;
      const pile = hasColumns && height < 0 ? below : above;
      const start = pile.get(x) ?? 0;
      const end = start + (height || 0);
      pile.set(x, end);
      from.push(start);
      // An area without a value lets the others through, unless these have none, either.
      const isGap = hasColumns ? Number.isNaN(series.ys[index]) : !sums.has(x);
      to.push(isGap ? Number.NaN : end);
    });
    return { ...series, stack: { from, to } };
  });
}

/** The order in which series stand beside and upon each other. */
function inOrder(series: readonly Series[]): Series[] {
  const place = ({ options, index }: Series) => options.index ?? index;
  return series.toSorted((one, other) => place(one) - place(other));
}

/** Piles up the visible series that are stacked. The last stands on the axis, unless that says otherwise. */
export function stackSeries(all: readonly Series[], options: ChartOptions): readonly Series[] {
  if (!all.some(isStacked)) return all;
  const groups = new Map<string, Series[]>();
  for (const series of inOrder(all)) {
    if (!series.visible || !isStacked(series)) continue;
    const key = stackKey(series);
    groups.set(key, [...(groups.get(key) ?? []), series]);
  }
  const stacked = new Map<number, Series>();
  for (const members of groups.values()) {
    const axis = options.yAxis?.[members[0]?.yAxis ?? 0];
    const ordered = axis?.reversedStacks === false ? members : members.toReversed();
    const place = members[0]?.type.stacking === "shares" ? shareOut : pile;
    for (const series of place(ordered)) stacked.set(series.index, series);
  }
  return all.map((series) => stacked.get(series.index) ?? series);
}
