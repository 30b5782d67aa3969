import type { Range } from "../../range.ts";

/** The pixels that each member needs for each series. */
const GRAPHIC_SIZE = 5;
const ROW_HEIGHT = 15;
/** The room for a label and the gap after it, as a multiple of the label's width. */
const LABEL_SPACING = 1.18;

export interface MemberSpace {
  /** In pixels. */
  readonly length: number;
  readonly isVertical: boolean;
  readonly seriesCount: number;
  /** The width of the widest label. */
  readonly maxLabelLength: number;
}

/** If the names are on two lines, longer ones are shortened, so that more members fit. */
const MAX_STAGGERED_WIDTH = 60;

/** Returns how many members fit on the axis. With `stagger`, their labels are on two lines. */
export function getNumPointsThatFit(space: MemberSpace, stagger: boolean): number {
  const { length, isVertical, seriesCount, maxLabelLength } = space;
  const graphics = Math.floor(length / (GRAPHIC_SIZE * Math.max(seriesCount, 1)));
  const longest = stagger ? Math.min(maxLabelLength, MAX_STAGGERED_WIDTH) : maxLabelLength;
  const labelSize = isVertical ? ROW_HEIGHT : LABEL_SPACING * longest;
  if (labelSize <= 0) return graphics;
  const labelSpace = stagger && !isVertical ? length * 2 : length;
  return Math.min(graphics, Math.floor(labelSpace / labelSize));
}

/** The indexes of the first and last visible member. They are fractions while the user drags. */
export interface MemberWindow extends Range {
  /** With 2, neighbouring labels are on different lines. */
  readonly staggerLines: 1 | 2;
}

/** A member to scroll to, and the range of members that is visible now. */
export interface ScrollTarget {
  readonly member: number;
  readonly from: Range;
}

/**
 * Returns a range of `span + 1` members that contains the target. If the target comes after the visible
 * members, it is the last one in the range. Otherwise, it is the first, if enough members follow.
 */
function windowAround({ member, from }: ScrollTarget, last: number, span: number): Range {
  const target = Math.min(Math.max(member, 0), last);
  const min = target > from.max ? Math.max(target - span, 0) : Math.min(target, last - span);
  return { min, max: min + span };
}

/** Returns a range with the target and as many other members as fit. */
export function findVisibleMembers(
  target: ScrollTarget,
  count: number,
  space: MemberSpace,
  canStagger: boolean,
): MemberWindow {
  const last = count - 1;
  const all = { min: 0, max: last, staggerLines: 1 } as const;
  if (count <= getNumPointsThatFit(space, false)) return all;

  const staggers = canStagger && !space.isVertical;
  const staggerLines = staggers ? 2 : 1;
  const fit = getNumPointsThatFit(space, staggers);
  if (count <= fit) return { ...all, staggerLines };
  const span = Math.min(Math.max(fit - 1, 1), last);
  return { ...windowAround(target, last, span), staggerLines };
}
