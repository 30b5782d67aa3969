import type { ValueAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";

/** A value axis while its ticks are being found. */
export interface ValueAxis {
  readonly options: ValueAxisOptions;
  readonly visible: boolean;
  /** Pixels. */
  readonly length: number;
  /** What it shows: data, lines and bands, and zero where series stand on it; or ends that somebody fixed. */
  readonly reach: Range;
  readonly isFromZero: boolean;
  /** Ticks between whole numbers would mean nothing. */
  readonly isWhole: boolean;
  /** What stands beside values, such as the labels of columns. */
  readonly needs: readonly Need[];
}

/** Room that something at a value needs on the axis. */
export interface Need {
  readonly value: number;
  /** Pixels along the axis. */
  readonly extent: number;
  /** Below the value, not above it. */
  readonly isBelow: boolean;
  /** None is needed once the column of the value has so many pixels. */
  readonly inner?: number;
}

/** Where an axis starts and ends, and its ticks. */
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

/** The distance of ticks that somebody chose. */
export function givenInterval({ options }: Fixable): number | undefined {
  const { autoTickInterval, tickInterval = 0 } = options;
  const isUsable = tickInterval > 0 && Number.isFinite(tickInterval);
  return autoTickInterval === false && isUsable ? tickInterval : undefined;
}
