import type { Range } from "../../range.ts";

/** Each member needs at least this many pixels for each series. */
const MIN_POINT_WIDTH = 5;
const ROW_HEIGHT = 15;
/** The space for a label and the following gap, as a multiple of the label's width. */
const LABEL_SPACING = 1.18;

export interface MemberSpace {
  /** In pixels. */
  readonly length: number;
  readonly isVertical: boolean;
  readonly seriesCount: number;
  readonly maxLabelWidth: number;
}

/** In pixels. If the names are in two rows, longer ones are shortened, so that more members fit. */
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

/** A member that must become visible. */
export interface ScrollTarget {
  readonly member: number;
  readonly visibleRange: Range;
}

/**
 * Returns a range of `span + 1` members that contains the target. A target after the visible members becomes
 * the last one of the range. Any other target becomes the first one, if enough members follow.
 */
function getRangeAround({ member, visibleRange }: ScrollTarget, last: number, span: number): Range {
  const target = Math.min(Math.max(member, 0), last);
  const min =
    target > visibleRange.max ? Math.max(target - span, 0) : Math.min(target, last - span);
  return { min, max: min + span };
}

/** Returns a range that contains the target and as many other members as fit. */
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
