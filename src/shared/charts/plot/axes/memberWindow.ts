import type { Range } from "../../range.ts";

/** Pixels that the columns of one series need in each member's place. */
const GRAPHIC_SIZE = 5;
const ROW_HEIGHT = 15;
/** A label and the space to the next one. */
const LABEL_SPACING = 1.18;

export interface MemberSpace {
  /** Pixels. */
  readonly length: number;
  readonly isVertical: boolean;
  readonly seriesCount: number;
  /** Width of the widest label. */
  readonly maxLabelLength: number;
}

/** On two lines, rather a name is shortened than a member left out. */
const LONGEST_STAGGERED = 60;

/** How many members fit on the axis, with their labels on one line or on two. */
export function getNumPointsThatFit(space: MemberSpace, stagger: boolean): number {
  const { length, isVertical, seriesCount, maxLabelLength } = space;
  const graphics = Math.floor(length / (GRAPHIC_SIZE * Math.max(seriesCount, 1)));
  const longest = stagger ? Math.min(maxLabelLength, LONGEST_STAGGERED) : maxLabelLength;
  const labelSize = isVertical ? ROW_HEIGHT : LABEL_SPACING * longest;
  if (labelSize <= 0) return graphics;
  const labelSpace = stagger && !isVertical ? length * 2 : length;
  return Math.min(graphics, Math.floor(labelSpace / labelSize));
}

/** The members that show, by their places in the list; fractions while the user drags. */
export interface MemberWindow extends Range {
  /** Lines that neighbouring labels take turns on. */
  readonly staggerLines: 1 | 2;
}

/** A member to bring into view, seen from the members that show now. */
export interface ScrollTarget {
  readonly member: number;
  readonly from: Range;
}

/** A window of so many members that has the target at its far edge, or rests at an end of the list. */
function windowAround({ member, from }: ScrollTarget, last: number, span: number): Range {
  const target = Math.min(Math.max(member, 0), last);
  const min = target > from.max ? Math.max(target - span, 0) : Math.min(target, last - span);
  return { min, max: min + span };
}

/** The window in which a member shows, with as many others as fit. */
export function scrollToValue(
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
