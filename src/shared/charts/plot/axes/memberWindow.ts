import type { Range } from "../../range.ts";

/** Each member needs at least this many pixels for each series. */
const GRAPHIC_SIZE = 5;
const ROW_HEIGHT = 15;
/** The space for a label and the following gap, as a multiple of the label's width. */
const LABEL_SPACING = 1.18;

export interface MemberSpace {
  /** In pixels. */
  readonly length: number;
  readonly isVertical: boolean;
  readonly seriesCount: number;
  readonly maxLabelLength: number;
}

/** In pixels. If the names are in two rows, longer ones are shortened, so that more members fit. */
const MAX_STAGGERED_WIDTH = 60;

/** With `isStaggered`, neighbouring labels are in different rows, so that more of them fit. */
export function getNumPointsThatFit(space: MemberSpace, stagger: boolean): number {
  const { length, isVertical, seriesCount, maxLabelLength } = space;
  const graphics = Math.floor(length / (GRAPHIC_SIZE * Math.max(seriesCount, 1)));
  const longest = stagger ? Math.min(maxLabelLength, MAX_STAGGERED_WIDTH) : maxLabelLength;
  const labelSize = isVertical ? ROW_HEIGHT : LABEL_SPACING * longest;
  if (labelSize <= 0) return graphics;
  const labelSpace = stagger && !isVertical ? length * 2 : length;
  return Math.min(graphics, Math.floor(labelSpace / labelSize));
}

/** The indexes of the first and last visible member. While the user drags, they may be fractions. */
export interface MemberWindow extends Range {
  /** With 2, neighbouring names are in different rows. */
  readonly staggerLines: 1 | 2;
}

/** A member that must become visible. */
export interface ScrollTarget {
  readonly member: number;
  readonly from: Range;
}

/**
 * Returns a range of `span + 1` members that contains the target. A target after the visible members becomes
 * the last one of the range. Any other target becomes the first one, if enough members follow.
 */
function windowAround({ member, from }: ScrollTarget, last: number, span: number): Range {
  const target = Math.min(Math.max(member, 0), last);
  const min = target > from.max ? Math.max(target - span, 0) : Math.min(target, last - span);
  return { min, max: min + span };
}

/** Returns a range that contains the target and as many other members as fit. */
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
