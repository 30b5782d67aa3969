import type { ColorScale } from "../colorScale.ts";
import { type Color, defaultColors } from "../colors.ts";
import { deepMergeIf } from "../merge.ts";
import {
  type ChartOptions,
  isPointRecord,
  type PointOptions,
  type SeriesOptions,
} from "../options.ts";
import type { SwitchedOff } from "../scene.ts";
import { categoriesOf } from "./axes/categories.ts";

/** What the engine can draw along two axes. */
export type SeriesType = "line" | "area" | "column" | "waterfall" | "points" | "blocks";

export interface Series {
  /** Place in the options. */
  readonly index: number;
  readonly type: SeriesType;
  readonly name: string;
  readonly color: Color;
  /** Own options over those of the type and of all series; without the data. */
  readonly options: Omit<SeriesOptions, "data">;
  readonly visible: boolean;
  readonly yAxis: number;
  readonly data: readonly PointOptions[];
  readonly xs: readonly number[];
  /** NaN where a point has no value. */
  readonly ys: readonly number[];
  /** Where a stacked point starts and ends. */
  readonly stack?: Stretches;
  /** Where a block starts and ends along the main axis. */
  readonly sides?: Stretches;
  /** What the chart's colour axis says of each point. */
  readonly colors?: readonly (string | undefined)[];
}

interface Stretches {
  readonly from: readonly number[];
  readonly to: readonly number[];
}

const types = new Map<string, SeriesType>([
  ["line", "line"],
  ["area", "area"],
  ["column", "column"],
  ["bar", "column"],
  ["coloredColumn", "column"],
  ["waterfall", "waterfall"],
  ["scatter", "points"],
  ["orvaneBlock", "blocks"],
]);

/** The types of series that can stand in a plot, as options name them. */
export const plotTypes: readonly string[] = [...types.keys()];

function typeOf(name = "line"): SeriesType {
  const type = types.get(name);
  if (!type) throw new Error(`A series of the type "${name}" has no place in a plot.`);
  return type;
}

function toValue(value: unknown): number {
  return typeof value === "number" ? value : Number.NaN;
}

/** Without an x, a point stands at its place in the list, but nowhere along the axis of a measure. */
function readPoints(data: readonly PointOptions[], isMeasured: boolean) {
  const xs = new Array<number>(data.length);
  const ys = new Array<number>(data.length);
  for (let index = 0; index < data.length; index++) {
    const point = data[index];
    const place = isMeasured ? Number.NaN : index;
    if (isPointRecord(point)) {
      xs[index] = point.x ?? place;
      ys[index] = toValue(point.y);
    } else if (typeof point === "object" && point !== null) {
      xs[index] = point[0] ?? place;
      ys[index] = toValue(point[1]);
    } else {
      xs[index] = index;
      ys[index] = toValue(point);
    }
    // What has no place has no value to fit, either.
    if (Number.isNaN(xs[index])) ys[index] = Number.NaN;
  }
  return { xs, ys };
}

/** Each step starts where the one before ended; a sum starts at zero again. */
function steps({ ys, data }: Pick<Series, "ys" | "data">): NonNullable<Series["stack"]> {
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

/** Each block reaches from one value to another along both axes. */
function readBlocks(data: readonly PointOptions[]) {
  const read = (name: "xmin" | "xmax" | "ymin" | "ymax") =>
    data.map((point) => toValue(isPointRecord(point) ? point[name] : undefined));
  const sides = { from: read("xmin"), to: read("xmax") };
  const stack = { from: read("ymin"), to: read("ymax") };
  const middles = ({ from, to }: Stretches) =>
    from.map((start, index) => (start + (to[index] ?? Number.NaN)) / 2);
  return { xs: middles(sides), ys: middles(stack), sides, stack };
}

/** Columns are coloured by value only where the whole chart is meant to be. */
function isColored(type: string | undefined, { chart }: ChartOptions): boolean {
  if (type === "coloredColumn") return chart?.type === type;
  return type === "scatter" || type === "orvaneBlock";
}

/** A point's own colour, else the one that its value stands for, else that of its series. */
export function pointColor({ data, colors, color }: Series, index: number): Color {
  const point = data[index];
  return (isPointRecord(point) && point.color) || colors?.[index] || color;
}

/** Points that are switched off keep their place, without a value. */
function withoutHidden(
  { data, xs, ys }: Pick<Series, "data" | "xs" | "ys">,
  hidden: ReturnType<SwitchedOff["get"]>,
): Pick<Series, "data" | "xs" | "ys"> {
  if (!hidden || hidden === "all") return { data, xs, ys };
  return {
    data: data.map((point, index) => (hidden.has(index) ? null : point)),
    xs,
    ys: ys.map((value, index) => (hidden.has(index) ? Number.NaN : value)),
  };
}

export function readSeries(
  options: ChartOptions,
  hidden?: SwitchedOff,
  scale?: ColorScale,
): Series[] {
  const palette = options.colors?.length ? options.colors : defaultColors;
  const axisCount = Math.max(options.yAxis?.length ?? 0, 1);
  const isMeasured = !categoriesOf(options.xAxis?.[0] ?? {})?.names.length;
  return (options.series ?? []).map((given, index) => {
    const { data = [], ...own } = given;
    const { plotOptions = {} } = options;
    const type = typeOf(own.type);
    const read =
      type === "blocks" ? readBlocks(data) : readPoints(data, isMeasured && type === "points");
    const points = { ...read, ...withoutHidden({ data, ...read }, hidden?.get(index)) };
    const merged = deepMergeIf(own, plotOptions[type] ?? {}, plotOptions.series ?? {});
    const series = {
      ...points,
      ...(scale && isColored(own.type, options) && { colors: data.map(scale.colorOf) }),
      index,
      type,
      name: own.name ?? "",
      color: own.color ?? palette[index % palette.length] ?? defaultColors[0],
      options: merged,
      visible: own.visible !== false && hidden?.get(index) !== "all",
      yAxis: Math.min(own.yAxis ?? 0, axisCount - 1),
    };
    return type === "waterfall" ? { ...series, stack: steps(points) } : series;
  });
}

function isStacked({ options, type }: Series): boolean {
  if (type === "waterfall" || type === "points" || type === "blocks") return false;
  return options.stacking === "normal" || options.stacking === "percent";
}

/** The steps of a waterfall are columns, too. */
export function isColumn({ type }: Series): boolean {
  return type === "column" || type === "waterfall";
}

/** Whether the points of a series reach from zero to their values. */
export function standsOnZero(series: Series): boolean {
  return isColumn(series) || series.type === "area";
}

/** Series of one kind on one axis stand on each other. */
function stackKey({ type, yAxis }: Series): string {
  return `${type} ${yAxis}`;
}

/** Sums of the absolute values at each x. */
function totals(members: readonly Series[]): Map<number, number> {
  const sums = new Map<number, number>();
  for (const { xs, ys } of members) {
    xs.forEach((x, index) => {
      sums.set(x, (sums.get(x) ?? 0) + Math.abs(ys[index] || 0));
    });
  }
  return sums;
}

function pile(members: readonly Series[]): Map<Series, NonNullable<Series["stack"]>> {
  const sums = members[0]?.options.stacking === "percent" ? totals(members) : undefined;
  // Columns below zero hang from it, while areas flow into each other.
  const above = new Map<number, number>();
  const below = new Map<number, number>();
  const piled = members.map((series) => {
    const isColumn = series.type === "column";
    const ends = series.xs.map((x, index) => {
      const value = series.ys[index] ?? Number.NaN;
      const height = sums ? (value / (sums.get(x) || 1)) * 100 : value;
      const pile = isColumn && value < 0 ? below : above;
      const from = pile.get(x) ?? 0;
      const to = from + (height || 0);
      pile.set(x, to);
      return { from, to: isColumn && Number.isNaN(height) ? Number.NaN : to };
    });
    const stack = { from: ends.map(({ from }) => from), to: ends.map(({ to }) => to) };
    return [series, stack] as const;
  });
  return new Map(piled);
}

/** The order in which series stand beside and upon each other. */
function inOrder(series: readonly Series[]): Series[] {
  const place = ({ options, index }: Series) => options.index ?? index;
  return series.toSorted((one, other) => place(one) - place(other));
}

/** Piles up the visible series that are stacked. The last stands on the axis, unless it says so. */
export function stackSeries(all: readonly Series[], options: ChartOptions): Series[] {
  const groups = new Map<string, Series[]>();
  for (const series of inOrder(all)) {
    if (!series.visible || !isStacked(series)) continue;
    const key = stackKey(series);
    groups.set(key, [...(groups.get(key) ?? []), series]);
  }
  const stacks = new Map<Series, NonNullable<Series["stack"]>>();
  for (const members of groups.values()) {
    const axis = options.yAxis?.[members[0]?.yAxis ?? 0];
    const ordered = axis?.reversedStacks === false ? members : members.toReversed();
    for (const [series, stack] of pile(ordered)) stacks.set(series, stack);
  }
  return all.map((series) => {
    const stack = stacks.get(series);
    return stack ? { ...series, stack } : series;
  });
}
