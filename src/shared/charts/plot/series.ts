import type { Color } from "../colors.ts";
import { isPointRecord, type PointOptions, type SeriesOptions } from "../options.ts";
import type { Box, Shape } from "../shapes.ts";
import type { PlotLayout } from "./layOutPlot.ts";
import type { PlacedSeries } from "./placeSeries.ts";

/**
 * Everything in which the types of series differ, such as lines and columns. `plotTypes` has an entry for
 * each type.
 */
export interface PlotType {
  /** The names of this type in the options, such as "column" and "bar". */
  readonly names: readonly [string, ...string[]];
  /** `boxes` contains the rectangles of columns and blocks, one for each point. Other types ignore them. */
  readonly draw: (placed: PlacedSeries, boxes: readonly (Box | undefined)[]) => readonly Shape[];
  /** Series on a higher layer cover those on lower ones. */
  readonly layer: number;
  /** In pixels. */
  readonly radiusOf: (series: Series) => number;
  /** Whether each point is a column, which takes up room along the main axis. */
  readonly hasColumns: boolean;
  /**
   * Whether points extend from zero to their values, as columns do. With "always", the value axis must
   * include zero, because the smallest column would otherwise have no height.
   */
  readonly startsAtZero: "always" | "usually" | "never";
  /**
   * How series of this type are stacked:
   *
   * - "piled": on top of each other.
   * - "shares": not at all, but they can show their values in percent of the sum.
   * - "steps": each point starts where the previous one ended.
   */
  readonly stacking: "piled" | "shares" | "steps" | "none";
  /** Whether both axes show measures, as in a scatter chart. The colour axis then always applies. */
  readonly comparesMeasures: boolean;
  /**
   * - "at ends": labels are beyond the ends of their points.
   * - "at ends, all or none": as above, but a single label without room hides all others of the series.
   * - "beside": labels are on any side of their points that has room.
   */
  readonly labelPlacement: "at ends" | "at ends, all or none" | "beside";
  /** Reads points that have other fields than `x` and `y`. */
  readonly readPoints?: (
    data: readonly PointOptions[],
  ) => Pick<Series, "xs" | "ys" | "mainRanges" | "valueRanges">;
  /** Returns the rectangles of points that are neither columns nor markers. */
  readonly getBoxes?: (placed: PlacedSeries, layout: PlotLayout) => readonly (Box | undefined)[];
}

export interface Series {
  /** The index of the series in the options. */
  readonly index: number;
  readonly type: PlotType;
  readonly name: string;
  readonly color: Color;
  /** Includes the defaults from `plotOptions`. */
  readonly options: Omit<SeriesOptions, "data">;
  readonly visible: boolean;
  readonly yAxis: number;
  readonly data: readonly PointOptions[];
  readonly xs: readonly number[];
  /** NaN if a point has no value. */
  readonly ys: readonly number[];
  /** The real values. Only set if `ys` contains shares in percent. */
  readonly originalValues?: readonly number[];
  /** Where points start and end on the value axis. Only set for stacks, waterfalls and blocks. */
  readonly valueRanges?: PointRanges;
  /** Where blocks start and end on the main axis. */
  readonly mainRanges?: PointRanges;
  readonly colorAxisColors?: readonly (string | undefined)[];
}

/** `from[0]` and `to[0]` are the start and end of the first point. */
export interface PointRanges {
  readonly from: readonly number[];
  readonly to: readonly number[];
}

/** Returns the point's own colour, or else that of the colour axis, or else that of the series. */
export function getPointColor({ data, colorAxisColors, color }: Series, index: number): Color {
  const point = data[index];
  return (isPointRecord(point) && point.color) || colorAxisColors?.[index] || color;
}

export function startsAtZero({ type }: Series): boolean {
  return type.startsAtZero !== "never";
}

export function toNumberOrNaN(value: unknown): number {
  return typeof value === "number" ? value : Number.NaN;
}
