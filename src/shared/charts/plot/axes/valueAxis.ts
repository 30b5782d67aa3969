import type { PlotLine, ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";

/** What one series asks of its value axis. */
export interface SeriesReach {
  /** Lowest and highest value; none without values. */
  readonly data: Range | undefined;
  readonly visible: boolean;
  readonly isStacked: boolean;
  /** Lines and areas: their stroke must not be cut at the axis' ends. */
  readonly isLine: boolean;
  readonly lineWidth: number;
  readonly precision: number | undefined;
  /** Pixels along the axis of the largest data label at the lowest and at the highest value. */
  readonly labelAtMin: number;
  readonly labelAtMax: number;
  /** Labels stay where they belong even beyond the plot, so the axis makes room for them. */
  readonly labelsOverflow: boolean;
}

/** A value axis while its ticks are being found. */
export interface ValueAxis {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  /** Pixels. */
  readonly length: number;
  readonly series: readonly SeriesReach[];
  /** What the data reach. */
  readonly data: Range;
  /** Where the axis starts and ends at the moment. */
  readonly extremes: Range;
  /** Pixels along the axis that a plot line's label takes. */
  readonly labelExtent: (line: PlotLine) => number;
}

export function isFixedAtStart(axis: ValueAxis): boolean {
  return axis.options.autoMin === false;
}

export function isFixedAtEnd(axis: ValueAxis): boolean {
  return axis.options.autoMax === false;
}

export function isFixedRange(axis: ValueAxis): boolean {
  return isFixedAtStart(axis) || isFixedAtEnd(axis);
}

/** An axis whose range or tick interval somebody chose. */
export function isCustom(axis: ValueAxis): boolean {
  return isFixedRange(axis) || axis.options.autoTickInterval === false;
}
