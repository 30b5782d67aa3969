import { lineHeight, toBold } from "../../text.ts";
import { type Categories, isMemberHighlighted } from "./categories.ts";
import {
  countFittingMembers,
  findVisibleMembers,
  type VisibleMembers,
} from "./findVisibleMembers.ts";
import type { MainAxis, MainAxisInput, MainLabel } from "./mainAxis.ts";
import {
  LABEL_GAP,
  type LabelSpace,
  makeMemberLabels,
  removeCrowdedLabels,
} from "./memberLabels.ts";
import { getRotatedSize, getVerticalLabelOffset } from "./placeText.ts";

/**
 * In pixels. Longer names are shortened. Otherwise, a single long name would leave no room for other members.
 */
const MAX_LABEL_WIDTH = 90;
const MAX_ROTATED_WIDTH = 90;
const MAX_MEASURED_NAMES = 2000;
/**
 * If there are too many names to measure all, only the longest ones are measured. They have at least this
 * share of the letters of the longest name.
 */
const MIN_LENGTH_SHARE = 0.9;
/** In degrees. Names are rotated if they have no room beside each other. */
const LABEL_ROTATION = -45;
const MAX_LABELS_SHARE = 0.4;
/** With more members than this, names are not rotated. Some are left out instead. */
const MAX_ROTATED_LABELS = 24;

/**
 * In pixels, between the names of groups and those of their members. Only for charts with a vertical main
 * axis.
 */
export const GROUP_DISTANCE = 10;

interface MemberNames {
  readonly names: readonly string[];
  readonly isGrouped: boolean;
  readonly maxLabelWidth: number;
  /** The width that is available for names beside the plot, in pixels. */
  readonly nameWidth: number;
}

function findVisibleRange(
  input: MainAxisInput,
  { names, isGrouped, maxLabelWidth }: MemberNames,
): VisibleMembers {
  const { length, isVertical, series, options, scrollPosition } = input;
  const last = names.length - 1;
  const space = { length, isVertical, seriesCount: series.length, maxLabelWidth };
  if (!options.scrollbar?.enabled) {
    const fitsOnOneLine = names.length <= countFittingMembers(space, false);
    const hasTwoRows =
      !isVertical &&
      !isGrouped &&
      !fitsOnOneLine &&
      names.length <= countFittingMembers(space, true);
    return { min: 0, max: last, labelRows: hasTwoRows ? 2 : 1 };
  }
  const target =
    scrollPosition && "member" in scrollPosition
      ? scrollPosition
      : { member: 0, visibleRange: { min: 0, max: last } };
  const visibleMembers = findVisibleMembers(target, names.length, space, !isGrouped);
  if (
    !scrollPosition ||
    "member" in scrollPosition ||
    visibleMembers.max - visibleMembers.min >= last
  )
    return visibleMembers;
  const span = Math.min(scrollPosition.max - scrollPosition.min, last);
  const min = Math.min(Math.max(scrollPosition.min, 0), last - span);
  return { ...visibleMembers, min, max: min + span };
}

function getLabelSpace(
  input: MainAxisInput,
  members: MemberNames,
  visibleMembers: VisibleMembers,
): LabelSpace {
  const { length, isVertical, options, font } = input;
  const memberWidth = length / (visibleMembers.max - visibleMembers.min + 1);
  if (isVertical) {
    return {
      width: members.nameWidth,
      lines: Math.max(Math.floor(memberWidth / lineHeight(font)), 1),
      rotation: 0,
      canUseNeighborSpace: false,
    };
  }
  const { rotation } = options.labels ?? {};
  if (rotation) return { width: MAX_ROTATED_WIDTH, lines: 1, rotation, canUseNeighborSpace: false };
  const width = memberWidth * visibleMembers.labelRows - LABEL_GAP;
  const isCrowded = !options.scrollbar?.enabled && members.maxLabelWidth > width;
  const canRotate = rotation === undefined && !members.isGrouped;
  const isRotated = isCrowded && canRotate && members.names.length <= MAX_ROTATED_LABELS;
  const longest = isRotated ? MAX_ROTATED_WIDTH : Math.max(width, MAX_LABEL_WIDTH);
  return {
    width: isCrowded ? longest : width,
    lines: 1,
    rotation: isRotated ? LABEL_ROTATION : 0,
    canUseNeighborSpace: !isCrowded,
  };
}

function getLabelThickness(
  labels: readonly MainLabel[],
  input: MainAxisInput,
  visibleMembers: VisibleMembers,
): number {
  const widest = Math.max(...labels.map(({ width }) => width), 0);
  if (input.isVertical) return widest;
  const height = lineHeight(input.font);
  const rotation = labels[0]?.rotation ?? 0;
  const [, rotatedHeight] = getRotatedSize(widest, input.font, rotation);
  const offset = getVerticalLabelOffset(input.options.labels, input.font);
  return (rotation ? rotatedHeight : height * visibleMembers.labelRows) + offset;
}

/** Reduces the largest widths until their sum fits into the available space. */
function fitWidths(widths: readonly number[], space: number): number[] {
  const ascending = widths.toSorted((one, other) => one - other);
  let left = space;
  for (const [index, width] of ascending.entries()) {
    const share = Math.max(left / (ascending.length - index), 0);
    if (width > share) return widths.map((fullWidth) => Math.min(fullWidth, share));
    left -= width;
  }
  return [...widths];
}

/**
 * Returns the widths for the names of members and groups beside the plot. They leave enough room for the
 * plot.
 */
function getWidthsBesidePlot(
  input: MainAxisInput,
  longest: number,
  groupLevels: Categories["groupLevels"],
) {
  const { chartWidth, options, font, measure } = input;
  const { forceAxisLabelWidthCapPercentage: share = MAX_LABELS_SHARE } = options;
  const groups = groupLevels.map((level) =>
    Math.max(...level.map(({ name }) => measure(name, toBold(font)))),
  );
  const [names = 0, ...others] = fitWidths(
    [longest, ...groups],
    chartWidth * share - GROUP_DISTANCE * groupLevels.length,
  );
  return { names, groups: others };
}

/**
 * Returns the indexes of the names that may be the widest. Measuring all of them would take seconds if there
 * are thousands.
 */
function findLongestNames(names: readonly string[]): number[] {
  const indexes = Array.from(names.keys());
  if (names.length <= MAX_MEASURED_NAMES) return indexes;
  const most = names.reduce((letters, { length }) => Math.max(letters, length), 0);
  const isLong = (index: number) => (names[index]?.length ?? 0) >= most * MIN_LENGTH_SHARE;
  return indexes.filter(isLong).slice(0, MAX_MEASURED_NAMES);
}

export function layOutMemberAxis(
  input: MainAxisInput,
  { names, groupLevels }: Categories,
): MainAxis {
  const { font, measure, isVertical, options } = input;
  const rotation = isVertical ? 0 : options.labels?.rotation;
  // Selected names are bold, and therefore wider. Below the plot, ignore this, so that a selection doesn't
  // move the other names.
  const fontOf = (name: string, index: number) =>
    isVertical && isMemberHighlighted(options, index, name) ? toBold(font) : font;
  const longest = Math.max(
    ...findLongestNames(names).map((index) => {
      const name = names[index] ?? "";
      return measure(name, fontOf(name, index));
    }),
    0,
  );
  const widths = getWidthsBesidePlot(input, longest, groupLevels);
  const members = {
    names,
    isGrouped: groupLevels.length > 0,
    maxLabelWidth: rotation
      ? getRotatedSize(0, font, rotation)[0]
      : Math.min(longest, MAX_LABEL_WIDTH),
    nameWidth: widths.names,
  };
  const visibleMembers = findVisibleRange(input, members);
  const labelSpace = getLabelSpace(input, members, visibleMembers);
  const labels = makeMemberLabels(input, names, visibleMembers, labelSpace);
  const isPart = visibleMembers.max - visibleMembers.min < names.length - 1;
  const isStaggered = visibleMembers.labelRows === 2 && labelSpace.rotation === 0;
  const shown = isPart || isStaggered ? labels : removeCrowdedLabels(labels, input, labelSpace);
  return {
    showsMembers: true,
    range: { min: visibleMembers.min - 0.5, max: visibleMembers.max + 0.5 },
    pointRange: 1,
    labels: shown,
    labelThickness: getLabelThickness(shown, input, visibleMembers),
    groupLevels: groupLevels.map((groups, level) => ({
      groups,
      thickness: isVertical ? (widths.groups[level] ?? 0) + GROUP_DISTANCE : lineHeight(font),
    })),
    ...(isPart && { visibleMembers: { ...visibleMembers, count: names.length } }),
  };
}
