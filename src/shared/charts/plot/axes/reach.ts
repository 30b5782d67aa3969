import type { ValueAxisOptions } from "../../options.ts";
import { type Range, rangeOf, union } from "../../range.ts";
import { type Font, lineHeight, type MeasureText } from "../../text.ts";
import type { PointLabel } from "../labels.ts";
import { type Series, standsOnZero } from "../series.ts";
import type { SeriesReach, ValueAxis } from "./valueAxis.ts";

const DEFAULT_LINE_WIDTH = 2;
/** Between a point and its label. */
const LABEL_DISTANCE = 4;

/** The points that lie in a stretch of the main axis. */
function within(series: Series, shown: Range | undefined): Series {
  if (!shown) return series;
  const isShown = (_: unknown, index: number) => {
    const x = series.xs[index] ?? 0;
    return x >= shown.min && x <= shown.max;
  };
  const { stack } = series;
  return {
    ...series,
    ys: series.ys.filter(isShown),
    ...(stack && { stack: { from: stack.from.filter(isShown), to: stack.to.filter(isShown) } }),
  };
}

export interface ReachInput {
  readonly options: readonly ValueAxisOptions[];
  readonly series: readonly Series[];
  readonly labels: readonly PointLabel[];
  /** The members that the axes are to fit; all, if there is none. */
  readonly shown: Range | undefined;
  readonly isInverted: boolean;
  readonly font: Font;
  readonly measure: MeasureText;
}

/** Steps that take up less of the axis than this could not be told apart. */
const SMALLEST_STEPS = 0.25;

/** Between two large totals, the steps are what matters: the axis then leaves out zero. */
function leavesOutZero({ type, stack }: Series): boolean {
  const levels = type === "waterfall" && stack ? rangeOf(stack.to) : undefined;
  return (
    levels !== undefined && levels.min > 0 && levels.max - levels.min < levels.max * SMALLEST_STEPS
  );
}

function dataOf(series: Series): Range | undefined {
  const { ys, stack } = series;
  if (!stack) return rangeOf(ys);
  const levels = rangeOf(stack.to);
  if (!levels || !leavesOutZero(series)) return union(rangeOf(stack.from), levels);
  // The totals keep a foot to stand on.
  return { min: levels.min - (levels.max - levels.min) / 3, max: levels.max };
}

function largestLabel(
  labels: readonly PointLabel[],
  value: number | undefined,
  isInverted: boolean,
): number {
  let largest = 0;
  for (const { series, index, width, height } of labels) {
    const extent = (isInverted ? width : height) + LABEL_DISTANCE;
    if (series.ys[index] === value && extent > largest) largest = extent;
  }
  return largest;
}

function reachOf(series: Series, all: readonly PointLabel[], isInverted: boolean): SeriesReach {
  const data = dataOf(series);
  const labels = all.filter((label) => label.series.index === series.index);
  return {
    data,
    visible: series.visible,
    isStacked: series.stack !== undefined && series.type !== "waterfall",
    isLine: series.type === "line" || series.type === "area",
    lineWidth: series.options.lineWidth ?? DEFAULT_LINE_WIDTH,
    precision: series.options.precision,
    labelAtMin: largestLabel(labels, data?.min, isInverted),
    labelAtMax: largestLabel(labels, data?.max, isInverted),
    labelsOverflow: labels[0]?.options.overflow === "none",
  };
}

/** Columns and areas stand on zero unless the axis says otherwise. */
function startsAtZero(options: ValueAxisOptions, series: readonly Series[]): boolean {
  return options.scaleAtZero ?? series.some((one) => standsOnZero(one) && !leavesOutZero(one));
}

function extremesOf(options: ValueAxisOptions, data: Range, atZero: boolean): Range {
  const { min, max, softMin, softMax, minPadding = 0, maxPadding = 0 } = options;
  const zero = atZero ? 0 : undefined;
  const span = Math.max(data.max, zero ?? data.max) - Math.min(data.min, zero ?? data.min);
  // What stands on zero needs no room below it.
  const lowest = atZero && data.min >= 0 ? 0 : data.min - span * minPadding;
  const highest = atZero && data.max <= 0 ? 0 : data.max + span * maxPadding;
  return {
    min: min ?? Math.min(lowest, softMin ?? lowest),
    max: max ?? Math.max(highest, softMax ?? highest),
  };
}

function isWhole(series: readonly SeriesReach[]): boolean {
  return series.every(
    ({ data }) => !data || (Number.isInteger(data.min) && Number.isInteger(data.max)),
  );
}

/** What each value axis has to hold. An axis without a visible series does not show. */
export function valueAxesOf(input: ReachInput): ValueAxis[] {
  return input.options.map((options, index) => {
    const own = input.series
      .filter((series) => series.yAxis === index && series.visible)
      .map((series) => within(series, input.shown));
    const reaches = own.map((series) => reachOf(series, input.labels, input.isInverted));
    const data = union(...reaches.map((reach) => reach.data));
    const atZero = startsAtZero(options, own);
    const known = data ?? { min: 0, max: 1 };
    const allowDecimals = options.allowDecimals ?? !isWhole(reaches);
    return {
      options: { ...options, scaleAtZero: atZero, allowDecimals },
      visible: options.visible !== false && options.visible !== "partial" && data !== undefined,
      length: 0,
      series: reaches,
      data: known,
      extremes: extremesOf(options, known, atZero),
      labelExtent: ({ label }) => {
        const isAlong = label?.isChartInvertedOnLabelSave && input.isInverted;
        return isAlong ? input.measure(label?.text ?? "", input.font) : lineHeight(input.font);
      },
    };
  });
}
