import type { MainAxisOptions } from "../../options.ts";
import type { Range } from "../../range.ts";
import { toRadians } from "../../shapes.ts";
import type { Font, MeasureText } from "../../text.ts";
import type { Series } from "../series.ts";
import type { MemberGroup } from "./categories.ts";
import type { ScrollTarget, VisibleMembers } from "./findVisibleMembers.ts";

/**
 * The scroll position of the main axis: the range to which the user has scrolled, or a member that must be
 * visible.
 */
export type ScrollPosition = ScrolledRange | ScrollTarget;

interface ScrolledRange extends Range {
  /**
   * Only set while the user scrolls. The value axes don't adapt to new members until the user stops.
   * Otherwise, the points would jump.
   */
  readonly fittedMembers?: Range;
  /**
   * Only set while the user scrolls. The labels stay inside or outside of their columns until the user stops.
   */
  readonly areLabelsInside?: boolean;
}

/** Everything on which the layout of the main axis depends. */
export interface MainAxisInput {
  readonly options: MainAxisOptions;
  readonly series: readonly Series[];
  /** In pixels. */
  readonly length: number;
  readonly chartWidth: number;
  /**
   * In pixels, from the start of the axis to the edge of the chart. The first label can extend into this
   * space.
   */
  readonly spaceBefore: number;
  readonly spaceAfter: number;
  readonly isVertical: boolean;
  readonly font: Font;
  readonly measure: MeasureText;
  readonly locale: string;
  readonly scrollPosition: ScrollPosition | undefined;
}

export interface MainLabel {
  /**
   * The middle of the label, in pixels from the start of the axis. A rotated label has its upper end there.
   */
  readonly position: number;
  readonly value: number;
  readonly lines: readonly string[];
  readonly row: number;
  readonly isBold: boolean;
  readonly width: number;
  /** In degrees. */
  readonly rotation: number;
}

export interface GroupLevel {
  readonly groups: readonly MemberGroup[];
  /** The height of the groups' names below the plot, or their width beside it, in pixels. */
  readonly thickness: number;
}

export interface MainAxis {
  /** Whether the labels are the names of members, not dates or numbers. */
  readonly showsMembers: boolean;
  /** The values at both ends of the axis. */
  readonly range: Range;
  /**
   * The space for each point, in units of the axis: 1 for members, or the milliseconds of a day for daily
   * columns.
   */
  readonly pointRange: number;
  readonly labels: readonly MainLabel[];
  /**
   * The height of the labels below the plot, or their width beside it, in pixels. Without the names of
   * groups.
   */
  readonly labelThickness: number;
  /** The groups of members. Those on the first level are next to the names of the members. */
  readonly groupLevels: readonly GroupLevel[];
  /** The visible members, and the number of all members. Undefined if all members are visible. */
  readonly visibleMembers?: VisibleMembers & { readonly count: number };
}

/** Returns the distance from the start of the axis to a value, in pixels. */
export function getDistanceFromAxisStart(
  value: number,
  { min, max }: Range,
  length: number,
): number {
  return ((value - min) / (max - min || 1)) * length;
}

/**
 * Returns the nearest position at which the whole label is inside the chart. The label may still extend
 * beyond the end of the axis.
 */
export function keepLabelInChart(
  position: number,
  size: number,
  { length, spaceBefore, spaceAfter }: MainAxisInput,
): number {
  return Math.max(Math.min(position, length + spaceAfter - size / 2), size / 2 - spaceBefore);
}

/** Returns the length at which a rotated label at this position would reach the edge of the chart. */
export function getMaxRotatedLength(
  position: number,
  rotation: number,
  { length, spaceBefore, spaceAfter }: MainAxisInput,
): number {
  const across = Math.cos(toRadians(rotation));
  return (
    (rotation < 0 ? position + spaceBefore : length + spaceAfter - position) / Math.abs(across)
  );
}
