import type { ValueAxisOptions } from "../../options.ts";
import { type Range, rangeOf } from "../../range.ts";
import { correctFloat, nextRoundValue, prevRoundValue } from "../numbers.ts";
import type { SeriesReach, ValueAxis } from "./valueAxis.ts";

/** A stroke that takes more of the axis than this at its start gets room of its own. */
const THICK_STROKE = 0.03;
const EXTRA_TOP_PADDING = 0.007;

export interface PaddedRange extends Range {
  /** Shares of the data's range that a thick stroke needs beyond its outermost point. */
  readonly minPadding?: number;
  readonly maxPadding?: number;
  readonly startOnTick?: boolean;
  readonly endOnTick?: boolean;
  readonly dontPopStart?: boolean;
  readonly dontPopEnd?: boolean;
}

interface Rounding {
  readonly pixelsPerUnit: number;
  readonly precision: number;
}

function bound(soft: number | null | undefined, hard: number | null | undefined) {
  return soft || (hard ?? undefined);
}

function largest(values: readonly number[]): number | undefined {
  return values.length > 0 ? Math.max(...values) : undefined;
}

/** The smallest round value with room for `pixels` above `value`. */
function roomAbove(value: number, pixels: number, { pixelsPerUnit, precision }: Rounding): number {
  const top = value + pixels / pixelsPerUnit;
  return Math.max(correctFloat(top, precision), nextRoundValue(top, precision));
}

function roomBelow(value: number, pixels: number, { pixelsPerUnit, precision }: Rounding): number {
  const bottom = value - Math.ceil(pixels / pixelsPerUnit);
  return Math.min(correctFloat(bottom, precision), nextRoundValue(bottom, precision));
}

/** A label on a series that crosses zero needs its height twice. */
function labelPixels(data: Range, extent: number): number {
  return data.min < 0 && data.max >= 0 ? extent * 2 : extent;
}

interface Needs {
  /** Where labels beyond the outermost points end. */
  bottom: number | undefined;
  top: number | undefined;
  /** Stroke widths of the lines that run along the axis' ends. */
  bottomStroke: number;
  topStroke: number;
}

function addStroke(needs: Needs, series: SeriesReach, data: Range, range: Range, atZero: boolean) {
  if ((atZero && data.min === 0) || data.min * 0.98 <= range.min) {
    needs.bottomStroke = Math.max(needs.bottomStroke, series.lineWidth);
  }
  if ((atZero && data.max === 0) || data.max >= range.max * 0.95) {
    needs.topStroke = Math.max(needs.topStroke, series.lineWidth);
  }
}

function addLabels(
  needs: Needs,
  series: SeriesReach,
  data: Range,
  lineLabel: number,
  rounding: Rounding,
) {
  if (data.min < 0 && series.labelAtMin > 0 && series.labelsOverflow) {
    const room = roomBelow(data.min, labelPixels(data, series.labelAtMin), rounding);
    needs.bottom = Math.min(needs.bottom ?? room, room);
  }
  if (data.max >= 0 && series.labelAtMax > lineLabel) {
    const room = roomAbove(data.max, labelPixels(data, series.labelAtMax), rounding);
    needs.top = Math.max(needs.top ?? room, room);
  }
}

function paddedStart(
  axis: ValueAxis,
  min: number,
  needs: Needs,
  precision: number,
): Partial<PaddedRange> & { min: number } {
  const { data, length, options } = axis;
  const share = needs.bottomStroke / length;
  const lowest = correctFloat(data.min, precision);
  const userBound = bound(options.softMin, options.min);
  const ends = share > 0 ? [prevRoundValue(data.min * (1 - share), precision)] : [];
  if (needs.bottom !== undefined) {
    const end = userBound !== undefined && userBound < needs.bottom ? userBound : needs.bottom;
    ends.push(prevRoundValue(end, precision));
  }
  const padded = { min: Math.min(min, ...ends.filter((end) => end < lowest)) };
  if (share <= THICK_STROKE) return padded;
  return { ...padded, minPadding: share, startOnTick: false, dontPopStart: true };
}

function paddedEnd(
  axis: ValueAxis,
  max: number,
  needs: Needs,
  precision: number,
): Partial<PaddedRange> & { max: number } {
  const { data, length } = axis;
  const share = needs.topStroke / length;
  const highest = correctFloat(data.max, precision);
  const strokeEnd = data.max * (1 + share);
  const ends = share > 0 ? [nextRoundValue(strokeEnd, precision)] : [];
  if (needs.top !== undefined) ends.push(nextRoundValue(needs.top, precision));
  const end = Math.max(max, ...ends.filter((candidate) => candidate > highest));
  if (share === 0) return { max: end };
  const endOnTick = strokeEnd <= correctFloat(end, precision);
  return { max: end, maxPadding: share + EXTRA_TOP_PADDING, endOnTick, dontPopEnd: true };
}

/** Widens a range so that data labels and thick lines fit between the axis' ends. */
export function dataLabelPadding(
  range: Range,
  axis: ValueAxis,
  { several, precision }: { readonly several: boolean; readonly precision: number },
): PaddedRange {
  const { options, series, length } = axis;
  if (!axis.visible || length === 0 || series[0]?.isStacked) return range;

  const atZero = Boolean(options.scaleAtZero);
  const spans = series.map(({ data }) => (data ? data.max - data.min : 0));
  const span = atZero ? Math.abs(range.max - range.min) : (largest(spans) ?? 0);
  const rounding = { pixelsPerUnit: length / span, precision };
  const needs: Needs = { bottom: undefined, top: undefined, bottomStroke: 0, topStroke: 0 };

  const labelledLines = boundLines(options).filter((line) => line.label);
  const extents = labelledLines.map(axis.labelExtent);
  needs.top = largest(extents.map((extent) => roomAbove(range.max, extent, rounding)));

  for (const one of series) {
    if (!one.visible || !one.data) continue;
    if (!several) addLabels(needs, one, one.data, extents.at(-1) ?? 0, rounding);
    if (one.isLine) addStroke(needs, one, one.data, range, atZero);
  }
  return {
    ...paddedStart(axis, range.min, needs, precision),
    ...paddedEnd(axis, range.max, needs, precision),
  };
}

/** The plot lines that lie on the end that somebody gave the axis. */
function boundLines(options: ValueAxisOptions) {
  const end = bound(options.softMax, options.max);
  return (options.plotLines ?? []).filter((line) => line.value === end);
}

/** Reach of the axis' plot lines, without the one that marks zero. */
export function calculatePlotLineRange(options: ValueAxisOptions): Range | undefined {
  const lines = (options.plotLines ?? []).filter((line) => !line.originLine);
  return rangeOf(lines.map((line) => line.value));
}

export function calculatePlotBandRange(options: ValueAxisOptions): Range | undefined {
  return rangeOf((options.plotBands ?? []).flatMap((band) => [band.from, band.to]));
}
