import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";

/** Everything on which the ticks of a value axis depend. */
export interface ValueAxis {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  /** In pixels. */
  readonly length: number;
  /**
   * The values that the axis must show: its data, plot lines and bands, and zero if columns or areas start
   * there. If the options fix an end of the axis, this end is used instead.
   */
  readonly requiredRange: Range;
  readonly includesZero: boolean;
  readonly hasWholeTicks: boolean;
  readonly extraSpace: readonly ExtraSpace[];
}

/** The space that a label or a plot line needs on the axis, above or below its value. */
export interface ExtraSpace {
  readonly value: number;
  /** In pixels. */
  readonly size: number;
  /** Whether the space is needed below the value, not above it. */
  readonly isBelow: boolean;
  /**
   * Only set for labels that can be inside their columns. If a column has at least this length in pixels, its
   * label needs no space beyond it.
   */
  readonly minColumnLength?: number;
}

/** The ends of an axis, and its ticks. */
export interface AxisScale extends Range {
  readonly ticks: readonly number[];
}

type AxisWithOptions = Pick<ValueAxis, "options">;

export function hasFixedMin({ options }: AxisWithOptions): boolean {
  return options.autoMin === false && typeof options.min === "number";
}

export function hasFixedMax({ options }: AxisWithOptions): boolean {
  return options.autoMax === false && typeof options.max === "number";
}

export function hasFixedMinOrMax(axis: AxisWithOptions): boolean {
  return hasFixedMin(axis) || hasFixedMax(axis);
}

/** Returns undefined if the options don't fix the tick interval. */
export function getFixedTickInterval({ options }: AxisWithOptions): number | undefined {
  const { autoTickInterval, tickInterval = 0 } = options;
  const isUsable = tickInterval > 0 && Number.isFinite(tickInterval);
  return autoTickInterval === false && isUsable ? tickInterval : undefined;
}
