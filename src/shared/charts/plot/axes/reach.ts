import type { PlotLine, ValueAxisOptions } from "../../options.ts";
import { type Range, rangeOf, union } from "../../range.ts";
import { isLabelBelow, type PointLabel } from "../labels.ts";
import { areLabelsCrowded, type ColumnSlot, columnSlots, fitsRotated } from "../marks/column.ts";
import { type Series, standsOnZero } from "../series.ts";
import { type ExtraRoom, isFixedAtEnd, isFixedAtStart, type ValueAxis } from "./valueAxis.ts";

/** In pixels, between a point and its label. */
const LABEL_DISTANCE = 3;
/** The space for a text above a horizontal plot line, in pixels. */
export const LINE_LABEL_PX = 18;
/** In pixels. Plot lines closer to the end of the axis would be hard to see. */
const LINE_DISTANCE_PX = 6;

/** Returns the same series without the values of all other members. */
function onlyShownPoints(series: Series, shown: Range | undefined): Series {
  if (!shown) return series;
  const isShown = (_: unknown, index: number) => isInRange(shown, series.xs[index]);
  const { stack } = series;
  return {
    ...series,
    ys: series.ys.filter(isShown),
    ...(stack && { stack: { from: stack.from.filter(isShown), to: stack.to.filter(isShown) } }),
  };
}

function isInRange(shown: Range | undefined, x = 0): boolean {
  return !shown || (x >= shown.min && x <= shown.max);
}

export interface ValueAxesInput {
  readonly options: readonly ValueAxisOptions[];
  readonly series: readonly Series[];
  readonly labels: readonly PointLabel[];
  /** The members whose values must fit on the axes. Undefined means all members. */
  readonly shown: Range | undefined;
  readonly isInverted: boolean;
  /** In pixels. */
  readonly length: number;
  /** The width of a point along the main axis, in pixels. At first, this is an estimate. */
  readonly slot: number;
}

/**
 * If the steps of a waterfall take up a smaller share of the axis, the axis doesn't include zero. Otherwise,
 * the steps would be too small to compare.
 */
const SMALLEST_STEPS = 0.25;

/**
 * Whether the value axis of a waterfall starts above zero, to make small steps between large totals visible.
 */
function leavesOutZero({ type, stack }: Series): boolean {
  const levels = type.stacking === "steps" && stack ? rangeOf(stack.to) : undefined;
  return (
    levels !== undefined && levels.min > 0 && levels.max - levels.min < levels.max * SMALLEST_STEPS
  );
}

function dataOf(series: Series): Range | undefined {
  const { ys, stack } = series;
  if (!stack) return rangeOf(ys);
  const levels = rangeOf(stack.to);
  if (!levels || !leavesOutZero(series)) return union(rangeOf(stack.from), levels);
  // Leave some space below the lowest level. Otherwise, the column of the smallest total would have no
  // height.
  return { min: levels.min - (levels.max - levels.min) / 3, max: levels.max };
}

/** Returns the space that a label needs beyond the end of its point. */
function roomForLabel(
  label: PointLabel,
  isLying: boolean,
  upright: ColumnSlot | undefined,
): ExtraRoom[] {
  const { series, index, options, width, height } = label;
  if (series.stack || series.type.labels === "beside" || options.inside) return [];
  const value = series.ys[index] ?? 0;
  const extent =
    (isLying || upright ? width : height) + LABEL_DISTANCE + series.type.radiusOf(series);
  const isBelow = isLabelBelow(label);
  const isInside = upright && fitsRotated(upright, label);
  return [{ value, extent, isBelow, ...(isInside && { inner: extent }) }];
}

/** Returns the space that a plot line needs on both sides. On one side, this includes its text. */
function roomForPlotLine({ value, label }: PlotLine, isInverted: boolean): ExtraRoom[] {
  const above = label?.text && !isInverted ? LINE_LABEL_PX : LINE_DISTANCE_PX;
  return [
    { value, extent: LINE_DISTANCE_PX, isBelow: true },
    { value, extent: above, isBelow: false },
  ];
}

function listExtraRoom(
  axis: number,
  input: ValueAxesInput,
  upright: ReadonlyMap<Series, ColumnSlot> | undefined,
): ExtraRoom[] {
  const { options, labels, shown, isInverted } = input;
  const lines = (options[axis]?.plotLines ?? []).filter(({ value }) => value !== 0);
  return [
    ...labels
      .filter(({ series, index }) => series.yAxis === axis && isInRange(shown, series.xs[index]))
      .flatMap((label) => roomForLabel(label, isInverted, upright?.get(label.series))),
    ...lines.flatMap((line) => roomForPlotLine(line, isInverted)),
  ];
}

/**
 * Whether the axis must include zero. With columns, this is always the case, because the smallest column
 * would otherwise have no height. For other series, the option `scaleAtZero` decides. It is true by default
 * for areas, and false for lines.
 */
function mustIncludeZero({ scaleAtZero }: ValueAxisOptions, series: readonly Series[]): boolean {
  if (series.some(({ type }) => type.standsOnZero === "always")) return true;
  return scaleAtZero ?? series.some((one) => standsOnZero(one) && !leavesOutZero(one));
}

/** Ignores the plot line that marks zero. */
function calculatePlotLineRange({ plotLines = [] }: ValueAxisOptions): Range | undefined {
  return rangeOf(plotLines.filter(({ originLine }) => !originLine).map(({ value }) => value));
}

function calculatePlotBandRange({ plotBands = [] }: ValueAxisOptions): Range | undefined {
  return rangeOf(plotBands.flatMap(({ from, to }) => [from, to]));
}

/** Returns what the axis shows if its ends are not fixed. */
function rangeWithoutFixedEnds(options: ValueAxisOptions, data: Range, isFromZero: boolean): Range {
  const { min, max, softMin, softMax, minPadding = 0, maxPadding = 0 } = options;
  const wished = [min, max, softMin, softMax].filter((end) => typeof end === "number");
  const known = union(data, rangeOf(isFromZero ? [0] : [])) ?? data;
  const span = known.max - known.min;
  const padded = {
    // Columns and areas start at zero, so they need no space beyond it.
    min: isFromZero && data.min >= 0 ? 0 : known.min - span * minPadding,
    max: isFromZero && data.max <= 0 ? 0 : known.max + span * maxPadding,
  };
  const marked = [calculatePlotLineRange(options), calculatePlotBandRange(options)];
  return union(padded, rangeOf(wished), ...marked) ?? padded;
}

function rangeToShow(options: ValueAxisOptions, data: Range, isFromZero: boolean): Range {
  const free = rangeWithoutFixedEnds(options, data, isFromZero);
  const [isStartFixed, isEndFixed] = [isFixedAtStart({ options }), isFixedAtEnd({ options })];
  const min = isStartFixed ? (options.min ?? free.min) : free.min;
  const max = isEndFixed ? (options.max ?? free.max) : free.max;
  if (min < max || !(isStartFixed || isEndFixed)) return { min, max };
  if (isStartFixed && isEndFixed) return { min: max, max: min };
  // If all data are beyond a fixed end, the axis keeps this end, and doesn't show the data.
  const span = Math.abs(isStartFixed ? min : max) || 1;
  return isStartFixed ? { min, max: min + span } : { min: max - span, max };
}

function areWhole(ranges: readonly (Range | undefined)[]): boolean {
  return ranges.every(
    (range) => !range || (Number.isInteger(range.min) && Number.isInteger(range.max)),
  );
}

/**
 * Determines for each value axis which values and labels it must have room for. Axes without visible series
 * are hidden.
 */
export function valueAxesOf(input: ValueAxesInput): ValueAxis[] {
  const { series, labels, isInverted, slot } = input;
  const visible = series.filter((one) => one.visible);
  const slots = columnSlots(visible.map((one) => ({ series: one, slot })));
  const upright = areLabelsCrowded(labels, slots, isInverted) ? slots : undefined;
  return input.options.map((options, index) => {
    const own = visible
      .filter(({ yAxis }) => yAxis === index)
      .map((one) => onlyShownPoints(one, input.shown));
    const ranges = own.map(dataOf);
    const data = union(...ranges);
    const isFromZero = mustIncludeZero(options, own);
    return {
      options,
      visible: options.visible !== false && options.visible !== "partial" && data !== undefined,
      length: input.length,
      reach: data ? rangeToShow(options, data, isFromZero) : { min: 0, max: 1 },
      isFromZero,
      isWhole: options.allowDecimals === undefined ? areWhole(ranges) : !options.allowDecimals,
      needs: listExtraRoom(index, input, upright),
    };
  });
}
