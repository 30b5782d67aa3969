import type { Color } from "../colors.ts";
import { isPointRecord, type PointOptions, type SeriesOptions } from "../options.ts";
import type { Box, Shape } from "../shapes.ts";
import type { PlacedSeries } from "./place.ts";

/** What is special about a type of series. `types.ts` lists all types. */
export interface PlotType {
  /** The names of the type in the options. */
  readonly names: readonly [string, ...string[]];
  /** `boxes` contains the rectangles of columns and blocks, in the order of the points. */
  readonly draw: (placed: PlacedSeries, boxes: readonly (Box | undefined)[]) => readonly Shape[];
  /** Series with a higher level are drawn on top of the others. */
  readonly level: number;
  /** Returns the radius of a point in pixels. */
  readonly radiusOf: (series: Series) => number;
  /** Whether each point is a column, which takes up room along the main axis. */
  readonly hasColumns: boolean;
  /**
   * Whether points extend from zero to their values. With "always", the axis must include zero, because the
   * smallest column would otherwise have no height.
   */
  readonly standsOnZero: "always" | "usually" | "never";
  /**
   * How series of this type are stacked:
   *
   * - "piled": on top of each other.
   * - "shares": not at all, but they can show their values in percent of the sum.
   * - "steps": each point starts where the previous one ended.
   */
  readonly stacking: "piled" | "shares" | "steps" | "none";
  /**
   * Whether both axes show measures. The points then always have the colours of the colour axis, if there is
   * one.
   */
  readonly comparesMeasures: boolean;
  /**
   * Whether labels are at the ends of their points, or on any side that has room. With "all or none", there
   * are no labels if one of them has no room.
   */
  readonly labels: "at ends" | "at ends, all or none" | "beside";
  /** Reads points that have other fields than `x` and `y`. */
  readonly read?: (data: readonly PointOptions[]) => Pick<Series, "xs" | "ys" | "sides" | "stack">;
}

export interface Series {
  /** The index of the series in the options. */
  readonly index: number;
  readonly type: PlotType;
  readonly name: string;
  readonly color: Color;
  /** The options of the series, completed with those for its type and for all series. */
  readonly options: Omit<SeriesOptions, "data">;
  readonly visible: boolean;
  readonly yAxis: number;
  readonly data: readonly PointOptions[];
  readonly xs: readonly number[];
  /** NaN if a point has no value. */
  readonly ys: readonly number[];
  /** The real values, if `ys` contains shares in percent. */
  readonly values?: readonly number[];
  /** Where each point of a stack, a waterfall or a series of blocks starts and ends on the value axis. */
  readonly stack?: PointRanges;
  /** Where each block starts and ends on the main axis. */
  readonly sides?: PointRanges;
  /** The colours that the colour axis assigns to the points. */
  readonly colors?: readonly (string | undefined)[];
}

/** The start and end of each point. */
export interface PointRanges {
  readonly from: readonly number[];
  readonly to: readonly number[];
}

/** Returns the point's own colour, or else that of the colour axis, or else that of the series. */
export function pointColor({ data, colors, color }: Series, index: number): Color {
  const point = data[index];
  return (isPointRecord(point) && point.color) || colors?.[index] || color;
}

export function standsOnZero({ type }: Series): boolean {
  return type.standsOnZero !== "never";
}

/** Returns NaN if there is no value. */
export function toValue(value: unknown): number {
  return typeof value === "number" ? value : Number.NaN;
}
