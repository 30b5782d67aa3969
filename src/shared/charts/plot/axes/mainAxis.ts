import type { MemberAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import { toRadians } from "../../shapes.ts";
import type { Font, MeasureText } from "../../text.ts";
import type { Series } from "../series.ts";
import type { MemberGroup } from "./categories.ts";
import type { MemberWindow, ScrollTarget } from "./memberWindow.ts";

/** The members to show: a range to which the user has scrolled, or any range with a certain member. */
export type MemberView = ScrolledRange | ScrollTarget;

interface ScrolledRange extends Range {
  /** Set while the user is scrolling. The value axes don't change then, but keep fitting these members. */
  readonly fitted?: Range;
  /**
   * Set while the user is scrolling: whether labels are inside their columns. They don't move in or out
   * during that time.
   */
  readonly areInside?: boolean;
}

/** What the layout of the main axis depends on. This axis shows members, dates or numbers. */
export interface MainAxisInput {
  readonly options: MemberAxisOptions;
  readonly series: readonly Series[];
  /** In pixels. */
  readonly length: number;
  readonly chartWidth: number;
  /**
   * Pixels between the ends of the axis and the edges of the chart. The outermost labels can extend into this
   * room.
   */
  readonly before: number;
  readonly after: number;
  readonly isVertical: boolean;
  readonly font: Font;
  readonly measure: MeasureText;
  readonly locale: string;
  readonly view: MemberView | undefined;
}

export interface MainLabel {
  /**
   * The middle of the label, in pixels from the start of the axis. For a rotated label, this is the end at
   * its tick.
   */
  readonly position: number;
  readonly value: number;
  readonly lines: readonly string[];
  readonly row: number;
  readonly isStrong: boolean;
  readonly width: number;
  /** In degrees. */
  readonly rotation: number;
}

export interface GroupLevel {
  readonly groups: readonly MemberGroup[];
  /** The room for the names of this level, in pixels. */
  readonly depth: number;
}

export interface MainAxis {
  /** Whether the labels are names of members, not dates or numbers. */
  readonly showsMembers: boolean;
  /** The values at both ends of the plot. */
  readonly range: Range;
  /** The room for each point, in values of the axis. */
  readonly pointRange: number;
  readonly labels: readonly MainLabel[];
  /** The room for the labels next to the plot, in pixels. Groups of members are not included. */
  readonly depth: number;
  /** The groups of members. The first level is next to their names. */
  readonly levels: readonly GroupLevel[];
  /** The visible members, and the number of all members. Undefined if all are visible. */
  readonly window?: MemberWindow & { readonly count: number };
}

/** Returns the distance from the start of the axis to a value, in pixels. */
export function toPixels(value: number, { min, max }: Range, length: number): number {
  return ((value - min) / (max - min || 1)) * length;
}

/** Moves a label so that it is inside the chart. It may still extend beyond the axis. */
export function keepLabelInside(
  position: number,
  size: number,
  { length, before, after }: MainAxisInput,
): number {
  return Math.max(Math.min(position, length + after - size / 2), size / 2 - before);
}

/** Returns how long a rotated label can be before it reaches the edge of the chart. */
export function maxRotatedLength(
  position: number,
  rotation: number,
  { length, before, after }: MainAxisInput,
): number {
  const across = Math.cos(toRadians(rotation));
  return (rotation < 0 ? position + before : length + after - position) / Math.abs(across);
}
