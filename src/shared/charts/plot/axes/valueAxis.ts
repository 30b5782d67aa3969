import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";

/** What the ticks of a value axis are calculated from. */
export interface ValueAxis {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  /** In pixels. */
  readonly length: number;
  /**
   * What the axis must show: its data, plot lines and bands, and zero if columns or areas start there. Ends
   * that the options fix override this.
   */
  readonly reach: Range;
  readonly isFromZero: boolean;
  /** Whether ticks must be whole numbers. */
  readonly isWhole: boolean;
  /** The room for labels and plot lines beside values. */
  readonly needs: readonly ExtraRoom[];
}

/** The room that a label or a plot line needs beside its value. */
export interface ExtraRoom {
  readonly value: number;
  /** In pixels along the axis. */
  readonly extent: number;
  /** Whether the room is below the value, not above it. */
  readonly isBelow: boolean;
  /** In pixels. If the column is at least this long, its label is inside, and needs no other room. */
  readonly inner?: number;
}

/** The start and end of an axis, and its ticks. */
export interface Scale extends Range {
  readonly positions: readonly number[];
}

type Fixable = Pick<ValueAxis, "options">;

export function isFixedAtStart({ options }: Fixable): boolean {
  return options.autoMin === false && typeof options.min === "number";
}

export function isFixedAtEnd({ options }: Fixable): boolean {
  return options.autoMax === false && typeof options.max === "number";
}

export function isFixedRange(axis: Fixable): boolean {
  return isFixedAtStart(axis) || isFixedAtEnd(axis);
}

/** Returns the tick interval if the options fix it. */
export function getFixedInterval({ options }: Fixable): number | undefined {
  const { autoTickInterval, tickInterval = 0 } = options;
  const isUsable = tickInterval > 0 && Number.isFinite(tickInterval);
  return autoTickInterval === false && isUsable ? tickInterval : undefined;
}
