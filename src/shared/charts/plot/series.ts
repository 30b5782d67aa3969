import type { Color } from "../colors.ts";
import { isPointRecord, type PointOptions, type SeriesOptions } from "../options.ts";
import type { Box, Shape } from "../shapes.ts";
import type { PlacedSeries } from "./place.ts";

/** What is special about a type of series. `types.ts` lists them all. */
export interface PlotType {
  /** What options call it. */
  readonly names: readonly [string, ...string[]];
  /** The boxes are those of columns and blocks, point by point. */
  readonly draw: (placed: PlacedSeries, boxes: readonly (Box | undefined)[]) => readonly Shape[];
  /** Of several series, those on a higher level lie over the others. */
  readonly level: number;
  /** Pixels that a point reaches out from its place. */
  readonly reach: (series: Series) => number;
  /** Each point has a column, which takes its room along the axis. */
  readonly hasColumns: boolean;
  /** Whether its points reach from zero to their values. What does so "always" would else be gone. */
  readonly standsOnZero: "always" | "usually" | "never";
  /**
   * "piled": on series of the same type, if they are stacked. "shares": only in percent of these. "steps":
   * each point on the one before.
   */
  readonly stacking: "piled" | "shares" | "steps" | "none";
  /** Whether its points stand on two measures. They are then coloured by what a colour axis says. */
  readonly comparesMeasures: boolean;
  /** Labels stand at the ends of their points, or wherever there is room beside them. */
  readonly labels: "at ends" | "at ends, all or none" | "beside";
  /** Reads points that have other fields than a place and a value. */
  readonly read?: (data: readonly PointOptions[]) => Pick<Series, "xs" | "ys" | "sides" | "stack">;
}

export interface Series {
  /** Place in the options. */
  readonly index: number;
  readonly type: PlotType;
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
  /** The values themselves, where `ys` has the shares at which a line shows them. */
  readonly values?: readonly number[];
  /** Where a stacked point starts and ends. */
  readonly stack?: Stretches;
  /** Where a block starts and ends along the main axis. */
  readonly sides?: Stretches;
  /** What the chart's colour axis says of each point. */
  readonly colors?: readonly (string | undefined)[];
}

/** Where the points of a series start and end. */
export interface Stretches {
  readonly from: readonly number[];
  readonly to: readonly number[];
}

/** A point's own colour, else the one that its value stands for, else that of its series. */
export function pointColor({ data, colors, color }: Series, index: number): Color {
  const point = data[index];
  return (isPointRecord(point) && point.color) || colors?.[index] || color;
}

export function standsOnZero({ type }: Series): boolean {
  return type.standsOnZero !== "never";
}

/** NaN for what has none. */
export function toValue(value: unknown): number {
  return typeof value === "number" ? value : Number.NaN;
}
