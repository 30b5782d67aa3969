import type { PlotLine, ValueAxisOptions } from "../../options.ts";
import { mergeRanges, type Range, rangeOf } from "../../range.ts";
import {
  areLabelsCrowded,
  type ColumnLayout,
  hasRoomForRotatedLabel,
  layOutColumns,
} from "../marks/column.ts";
import { isLabelBelow, type PointLabel } from "../pointLabels.ts";
import { type Series, startsAtZero } from "../series.ts";
import { type ExtraSpace, hasFixedMax, hasFixedMin, type ValueAxis } from "./valueAxis.ts";

/** In pixels, between a point and its label. */
const LABEL_DISTANCE = 3;
/** The space for a text above a horizontal plot line, in pixels. */
export const LINE_LABEL_PX = 18;
/** In pixels. If a plot line were closer to the end of the axis, it would be hard to see. */
const LINE_DISTANCE_PX = 6;

/** Returns a copy of the series with only the values of these members. */
function withoutOtherMembers(series: Series, fittedMembers: Range | undefined): Series {
  if (!fittedMembers) return series;
  const isShown = (_: unknown, index: number) => isInRange(fittedMembers, series.xs[index]);
  const { valueRanges } = series;
  return {
    ...series,
    ys: series.ys.filter(isShown),
    ...(valueRanges && {
      valueRanges: { from: valueRanges.from.filter(isShown), to: valueRanges.to.filter(isShown) },
    }),
  };
}

function isInRange(range: Range | undefined, x = 0): boolean {
  return !range || (x >= range.min && x <= range.max);
}

export interface ValueAxesInput {
  readonly options: readonly ValueAxisOptions[];
  readonly series: readonly Series[];
  readonly labels: readonly PointLabel[];
  /** The members whose values must fit on the axes. Undefined means all members. */
  readonly fittedMembers: Range | undefined;
  readonly isInverted: boolean;
  /** In pixels. */
  readonly length: number;
  /** The width of a point along the main axis, in pixels. At first, this is an estimate. */
  readonly pointWidth: number;
}

/**
 * If the steps of a waterfall would take up less than this share of the axis, the axis doesn't include zero.
 * Otherwise, the steps would be too small to compare.
 */
const MIN_STEPS_SHARE = 0.25;

/**
 * Whether the value axis of a waterfall starts above zero, to make small steps between large totals visible.
 */
function excludesZero({ type, valueRanges }: Series): boolean {
  const levels = type.stacking === "steps" && valueRanges ? rangeOf(valueRanges.to) : undefined;
  return (
    levels !== undefined && levels.min > 0 && levels.max - levels.min < levels.max * MIN_STEPS_SHARE
  );
}

function getDataRange(series: Series): Range | undefined {
  const { ys, valueRanges } = series;
  if (!valueRanges) return rangeOf(ys);
  const levels = rangeOf(valueRanges.to);
  if (!levels || !excludesZero(series)) return mergeRanges(rangeOf(valueRanges.from), levels);
  // Start the axis a little below the smallest total. Otherwise, the column of this total would have no
  // height.
  return { min: levels.min - (levels.max - levels.min) / 3, max: levels.max };
}

/** Returns the space that a label needs beyond the end of its point. */
function getSpaceForLabel(
  label: PointLabel,
  isInverted: boolean,
  rotatedIn: ColumnLayout | undefined,
): ExtraSpace[] {
  const { series, index, options, width, height } = label;
  if (series.valueRanges || series.type.labelPlacement === "beside" || options.inside) return [];
  const value = series.ys[index] ?? 0;
  const size =
    (isInverted || rotatedIn ? width : height) + LABEL_DISTANCE + series.type.radiusOf(series);
  const isBelow = isLabelBelow(label);
  const isInside = rotatedIn && hasRoomForRotatedLabel(rotatedIn, label);
  return [{ value, size, isBelow, ...(isInside && { minColumnLength: size }) }];
}

/** Returns the space that a plot line needs on both sides. On one side, there may be its text. */
function getSpaceForPlotLine({ value, label }: PlotLine, isInverted: boolean): ExtraSpace[] {
  const above = label?.text && !isInverted ? LINE_LABEL_PX : LINE_DISTANCE_PX;
  return [
    { value, size: LINE_DISTANCE_PX, isBelow: true },
    { value, size: above, isBelow: false },
  ];
}

function listExtraSpace(
  axis: number,
  input: ValueAxesInput,
  rotatedIn: ReadonlyMap<Series, ColumnLayout> | undefined,
): ExtraSpace[] {
  const { options, labels, fittedMembers, isInverted } = input;
  const lines = (options[axis]?.plotLines ?? []).filter(({ value }) => value !== 0);
  return [
    ...labels
      .filter(
        ({ series, index }) => series.yAxis === axis && isInRange(fittedMembers, series.xs[index]),
      )
      .flatMap((label) => getSpaceForLabel(label, isInverted, rotatedIn?.get(label.series))),
    ...lines.flatMap((line) => getSpaceForPlotLine(line, isInverted)),
  ];
}

/**
 * Whether the axis must include zero. With columns, this is always the case, because the smallest column
 * would otherwise have no height. For other series, the option `scaleAtZero` decides. It is true by default
 * for areas, and false for lines.
 */
function mustIncludeZero({ scaleAtZero }: ValueAxisOptions, series: readonly Series[]): boolean {
  if (series.some(({ type }) => type.startsAtZero === "always")) return true;
  return scaleAtZero ?? series.some((one) => startsAtZero(one) && !excludesZero(one));
}

/** Without the plot line that marks zero. */
function calculatePlotLineRange({ plotLines = [] }: ValueAxisOptions): Range | undefined {
  return rangeOf(plotLines.filter(({ originLine }) => !originLine).map(({ value }) => value));
}

function calculatePlotBandRange({ plotBands = [] }: ValueAxisOptions): Range | undefined {
  return rangeOf(plotBands.flatMap(({ from, to }) => [from, to]));
}

/** Returns the range that the axis would have if the options didn't fix its ends. */
function rangeWithoutFixedEnds(
  options: ValueAxisOptions,
  data: Range,
  includesZero: boolean,
): Range {
  const { min, max, softMin, softMax, minPadding = 0, maxPadding = 0 } = options;
  const optionalEnds = [min, max, softMin, softMax].filter((end) => typeof end === "number");
  const known = mergeRanges(data, rangeOf(includesZero ? [0] : [])) ?? data;
  const span = known.max - known.min;
  const padded = {
    // If all values are on one side of zero, the axis needs no space on the other side, because columns and
    // areas start at zero.
    min: includesZero && data.min >= 0 ? 0 : known.min - span * minPadding,
    max: includesZero && data.max <= 0 ? 0 : known.max + span * maxPadding,
  };
  const marked = [calculatePlotLineRange(options), calculatePlotBandRange(options)];
  return mergeRanges(padded, rangeOf(optionalEnds), ...marked) ?? padded;
}

function getRequiredRange(options: ValueAxisOptions, data: Range, includesZero: boolean): Range {
  const free = rangeWithoutFixedEnds(options, data, includesZero);
  const [isStartFixed, isEndFixed] = [hasFixedMin({ options }), hasFixedMax({ options })];
  const min = isStartFixed ? (options.min ?? free.min) : free.min;
  const max = isEndFixed ? (options.max ?? free.max) : free.max;
  if (min < max || !(isStartFixed || isEndFixed)) return { min, max };
  if (isStartFixed && isEndFixed) return { min: max, max: min };
  // All data are beyond the fixed end, so they can't be shown. The axis needs another end, but any value will
  // do.
  const span = Math.abs(isStartFixed ? min : max) || 1;
  return isStartFixed ? { min, max: min + span } : { min: max - span, max };
}

function areWholeNumbers(ranges: readonly (Range | undefined)[]): boolean {
  return ranges.every(
    (range) => !range || (Number.isInteger(range.min) && Number.isInteger(range.max)),
  );
}

/**
 * Determines which values each value axis must show, and how much space its labels need. Axes without visible
 * series are hidden.
 */
export function createValueAxes(input: ValueAxesInput): ValueAxis[] {
  const { series, labels, isInverted, pointWidth } = input;
  const visible = series.filter((one) => one.visible);
  const columnLayouts = layOutColumns(visible.map((one) => ({ series: one, pointWidth })));
  const rotatedIn = areLabelsCrowded(labels, columnLayouts, isInverted) ? columnLayouts : undefined;
  return input.options.map((options, index) => {
    const own = visible
      .filter(({ yAxis }) => yAxis === index)
      .map((one) => withoutOtherMembers(one, input.fittedMembers));
    const ranges = own.map(getDataRange);
    const data = mergeRanges(...ranges);
    const includesZero = mustIncludeZero(options, own);
    return {
      options,
      visible: options.visible !== false && options.visible !== "partial" && data !== undefined,
      length: input.length,
      requiredRange: data ? getRequiredRange(options, data, includesZero) : { min: 0, max: 1 },
      includesZero,
      hasWholeTicks:
        options.allowDecimals === undefined ? areWholeNumbers(ranges) : !options.allowDecimals,
      extraSpace: listExtraSpace(index, input, rotatedIn),
    };
  });
}
