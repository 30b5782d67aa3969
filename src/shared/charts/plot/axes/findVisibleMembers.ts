import type { Range } from "../../range.ts";

/** The least width of each column or point of a member, in pixels. */
const MIN_POINT_WIDTH = 5;
const ROW_HEIGHT = 15;
/** The width of a label and of the gap after it, as a multiple of the label's width. */
const LABEL_SPACING = 1.18;

export interface MemberSpace {
  /** In pixels. */
  readonly length: number;
  readonly isVertical: boolean;
  readonly seriesCount: number;
  readonly maxLabelWidth: number;
}

/**
 * In pixels. If the names are in two rows, longer ones are shortened, so that more members fit on the axis.
 */
const MAX_STAGGERED_WIDTH = 60;

/** With `isStaggered`, neighbouring labels are in different rows, so that more of them fit. */
export function countFittingMembers(space: MemberSpace, isStaggered: boolean): number {
  const { length, isVertical, seriesCount, maxLabelWidth } = space;
  const graphics = Math.floor(length / (MIN_POINT_WIDTH * Math.max(seriesCount, 1)));
  const longest = isStaggered ? Math.min(maxLabelWidth, MAX_STAGGERED_WIDTH) : maxLabelWidth;
  const labelSize = isVertical ? ROW_HEIGHT : LABEL_SPACING * longest;
  if (labelSize <= 0) return graphics;
  const labelSpace = isStaggered && !isVertical ? length * 2 : length;
  return Math.min(graphics, Math.floor(labelSpace / labelSize));
}

/** The indexes of the first and last visible member. While the user drags, they may be fractions. */
export interface VisibleMembers extends Range {
  /** With 2, neighbouring names are in different rows. */
  readonly labelRows: 1 | 2;
}

/** A member to which the chart must scroll, and the currently visible range. */
export interface ScrollTarget {
  readonly member: number;
  readonly visibleRange: Range;
}

/**
 * Returns a range of `span + 1` members. If the target is after the visible members, the range ends with it.
 * Otherwise, the range starts with it, if enough members follow.
 */
function getRangeAround({ member, visibleRange }: ScrollTarget, last: number, span: number): Range {
  const target = Math.min(Math.max(member, 0), last);
  const min =
    target > visibleRange.max ? Math.max(target - span, 0) : Math.min(target, last - span);
  return { min, max: min + span };
}

/** Returns as many members as fit on the axis. The target is one of them. */
export function findVisibleMembers(
  target: ScrollTarget,
  count: number,
  space: MemberSpace,
  canStagger: boolean,
): VisibleMembers {
  const last = count - 1;
  const all = { min: 0, max: last, labelRows: 1 } as const;
  if (count <= countFittingMembers(space, false)) return all;

  const isStaggered = canStagger && !space.isVertical;
  const labelRows = isStaggered ? 2 : 1;
  const fit = countFittingMembers(space, isStaggered);
  if (count <= fit) return { ...all, labelRows };
  const span = Math.min(Math.max(fit - 1, 1), last);
  return { ...getRangeAround(target, last, span), labelRows };
}
