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
   * there. Ends that the options fix have priority.
   */
  readonly requiredRange: Range;
  readonly includesZero: boolean;
  readonly hasWholeTicks: boolean;
  readonly extraSpace: readonly ExtraSpace[];
}

/** The space that a label or a plot line needs beside its value. */
export interface ExtraSpace {
  readonly value: number;
  /** In pixels along the axis. */
  readonly size: number;
  /** Whether the space is needed below the value, not above it. */
  readonly isBelow: boolean;
  /** In pixels. A column of at least this length has its label inside, and needs no other space for it. */
  readonly minColumnLength?: number;
}

/** The ends of an axis, and its ticks. */
export interface AxisScale extends Range {
  readonly ticks: readonly number[];
}

type Fixable = Pick<ValueAxis, "options">;

export function isFixedAtStart({ options }: Fixable): boolean {
  return options.autoMin === false && typeof options.min === "number";
}

export function isFixedAtEnd({ options }: Fixable): boolean {
  return options.autoMax === false && typeof options.max === "number";
}

export function hasFixedEnd(axis: Fixable): boolean {
  return isFixedAtStart(axis) || isFixedAtEnd(axis);
}

/** Returns undefined if the tick interval can be chosen freely. */
export function getFixedInterval({ options }: Fixable): number | undefined {
  const { autoTickInterval, tickInterval = 0 } = options;
  const isUsable = tickInterval > 0 && Number.isFinite(tickInterval);
  return autoTickInterval === false && isUsable ? tickInterval : undefined;
}
