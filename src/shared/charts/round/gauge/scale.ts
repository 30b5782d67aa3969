import type { Color } from "../../colors.ts";
import {
  isPointRecord,
  type PlotBand,
  type PointOptions,
  type PointRecord,
  type SeriesOptions,
  type ValueAxisOptions,
} from "../../options.ts";
import type { Range } from "../../range.ts";
import type { ChartInput } from "../../scene.ts";
import { formatAxisValue, formatAxisValues } from "../../template.ts";
import { roundUpStep, ticksWithin } from "../../ticks.ts";
import { toGaugeColor } from "./gaugeColors.ts";

const TICK_DISTANCE_PX = 60;

/** The value of a gauge, and its scale. */
export interface GaugeReading {
  /** If `min` is larger than `max`, the scale runs from the largest to the smallest value. */
  readonly scale: Range;
  readonly value: number | undefined;
  /** The value as a text. Empty if the options disable the label. */
  readonly text: string;
  readonly color: Color | undefined;
  readonly bands: readonly PlotBand[];
  readonly boundaries: readonly number[];
}

function toPointRecord(point: PointOptions | undefined): PointRecord {
  return isPointRecord(point) ? point : { y: typeof point === "number" ? point : null };
}

function getScale({ min, max }: ValueAxisOptions, value = 0): Range {
  return { min: min ?? Math.min(value, 0), max: max ?? (Math.max(value, 0) || 1) };
}

function isLabelled({ dataLabels }: SeriesOptions): boolean {
  return !dataLabels || !("enabled" in dataLabels) || dataLabels.enabled !== false;
}

export function readGauge({ options, locale = "en" }: ChartInput): GaugeReading {
  const [series = {}] = options.series ?? [];
  const [axis = {}] = options.yAxis ?? [];
  const point = toPointRecord(series.data?.[0]);
  const value = typeof point.y === "number" && Number.isFinite(point.y) ? point.y : undefined;
  const written = value === undefined ? "" : formatAxisValue(point.uncappedY ?? value, locale);
  const color = point.color ?? series.color;
  return {
    scale: getScale(axis, value),
    value,
    text: isLabelled(series) ? (point.dataLabelString ?? written) : "",
    color: color && toGaugeColor(color),
    bands: axis.plotBands ?? [],
    boundaries: (axis.plotLines ?? []).map((line) => line.value),
  };
}

/** Returns the position of a value on the scale, from 0 to 1. */
export function positionOnScale(value: number, { min, max }: Range): number {
  const share = (value - min) / (max - min);
  return Number.isFinite(share) ? Math.min(Math.max(share, 0), 1) : 0;
}

/**
 * Adds the end of the scale as a tick. If the previous tick is too close to it, the previous tick is removed.
 */
export function addEndTick(positions: readonly number[], interval: number, max: number): number[] {
  const ticks = positions.filter((position) => position <= max);
  const last = ticks.at(-1);
  if (last === undefined) return [max];
  if (last === max) return ticks;
  return [...(last + interval / 3 > max ? ticks.slice(0, -1) : ticks), max];
}

interface Tick {
  readonly value: number;
  readonly text: string;
}

/** Returns round values and both ends of the scale. `length` is the length of the scale in pixels. */
export function makeScaleTicks(scale: Range, length: number, locale: string): Tick[] {
  const range = { min: Math.min(scale.min, scale.max), max: Math.max(scale.min, scale.max) };
  if (range.min === range.max) return [];
  const interval = roundUpStep((range.max - range.min) / Math.max(length / TICK_DISTANCE_PX, 1));
  const ended = addEndTick(ticksWithin(range, interval, length), interval, range.max);
  const downwards = ended.toReversed().map((value) => 0 - value);
  const ticks = addEndTick(downwards, interval, 0 - range.min).map((value) => 0 - value);
  const values = ticks.toReversed();
  const texts = formatAxisValues(values, locale);
  return values.map((value, index) => ({ value, text: texts[index] ?? "" }));
}
