import { lineHeight, toBold } from "../../text.ts";
import { type Categories, isHighlighted } from "./categories.ts";
import { labelOffsetOf, rotatedSize } from "./labelsBelow.ts";
import type { MainAxis, MainAxisInput, MainLabel } from "./mainAxis.ts";
import { LABEL_GAP, type LabelRoom, makeMemberLabels, removeCrowdedLabels } from "./memberNames.ts";
import { findVisibleMembers, getNumPointsThatFit, type MemberWindow } from "./memberWindow.ts";

/**
 * In pixels. Longer names are shortened. Otherwise, a single long name would leave no room for other members.
 */
const MAX_LABEL_WIDTH = 90;
const MAX_ROTATED_WIDTH = 90;
const MAX_MEASURED = 2000;
/**
 * If there are very many names, only the longest ones are measured. These have at least this share of the
 * letters of the longest name.
 */
const ALMOST = 0.9;
/** In degrees. Names are rotated if they have no room beside each other. */
const LABEL_ROTATION = -45;
const MAX_LABELS_SHARE = 0.4;
/** With more members than this, some names are left out, and the others are not rotated. */
const MAX_ROTATED_LABELS = 24;

/**
 * In pixels, between the names of groups and those of their members. Only for charts with a vertical main
 * axis.
 */
export const GROUP_DISTANCE = 10;

interface Members {
  readonly names: readonly string[];
  readonly isGrouped: boolean;
  readonly maxLabelLength: number;
  /** The space for names beside the plot, in pixels. */
  readonly widest: number;
}

function windowOf(
  input: MainAxisInput,
  { names, isGrouped, maxLabelLength }: Members,
): MemberWindow {
  const { length, isVertical, series, options, view } = input;
  const last = names.length - 1;
  const space = { length, isVertical, seriesCount: series.length, maxLabelLength };
  if (!options.scrollbar?.enabled) {
    const fitsOnOneLine = names.length <= getNumPointsThatFit(space, false);
    const staggers =
      !isVertical &&
      !isGrouped &&
      !fitsOnOneLine &&
      names.length <= getNumPointsThatFit(space, true);
    return { min: 0, max: last, staggerLines: staggers ? 2 : 1 };
  }
  const target = view && "member" in view ? view : { member: 0, from: { min: 0, max: last } };
  const window = findVisibleMembers(target, names.length, space, !isGrouped);
  if (!view || "member" in view || window.max - window.min >= last) return window;
  const span = Math.min(view.max - view.min, last);
  const min = Math.min(Math.max(view.min, 0), last - span);
  return { ...window, min, max: min + span };
}

function roomFor(input: MainAxisInput, members: Members, window: MemberWindow): LabelRoom {
  const { length, isVertical, options, font } = input;
  const slot = length / (window.max - window.min + 1);
  if (isVertical) {
    return {
      width: members.widest,
      lines: Math.max(Math.floor(slot / lineHeight(font)), 1),
      rotation: 0,
      isShared: false,
    };
  }
  const { rotation } = options.labels ?? {};
  if (rotation) return { width: MAX_ROTATED_WIDTH, lines: 1, rotation, isShared: false };
  const width = slot * window.staggerLines - LABEL_GAP;
  const isCrowded = !options.scrollbar?.enabled && members.maxLabelLength > width;
  const mayTurn = rotation === undefined && !members.isGrouped;
  const isTurned = isCrowded && mayTurn && members.names.length <= MAX_ROTATED_LABELS;
  const longest = isTurned ? MAX_ROTATED_WIDTH : Math.max(width, MAX_LABEL_WIDTH);
  return {
    width: isCrowded ? longest : width,
    lines: 1,
    rotation: isTurned ? LABEL_ROTATION : 0,
    isShared: !isCrowded,
  };
}

function depthOf(labels: readonly MainLabel[], input: MainAxisInput, window: MemberWindow): number {
  const widest = Math.max(...labels.map(({ width }) => width), 0);
  if (input.isVertical) return widest;
  const height = lineHeight(input.font);
  const rotation = labels[0]?.rotation ?? 0;
  const [, turned] = rotatedSize(widest, input.font, rotation);
  const drop = labelOffsetOf(input.options.labels, input.font);
  return (rotation ? turned : height * window.staggerLines) + drop;
}

/** Reduces the largest widths until their sum fits into the available space. */
function fitWidths(widths: readonly number[], room: number): number[] {
  const ascending = widths.toSorted((one, other) => one - other);
  let left = room;
  for (const [index, width] of ascending.entries()) {
    const share = Math.max(left / (ascending.length - index), 0);
    if (width > share) return widths.map((wanted) => Math.min(wanted, share));
    left -= width;
  }
  return [...widths];
}

/**
 * Returns the widths for the names of members and groups beside the plot. They leave enough room for the
 * plot.
 */
function widthsBeside(input: MainAxisInput, longest: number, levels: Categories["levels"]) {
  const { chartWidth, options, font, measure } = input;
  const { forceAxisLabelWidthCapPercentage: share = MAX_LABELS_SHARE } = options;
  const groups = levels.map((level) =>
    Math.max(...level.map(({ name }) => measure(name, toBold(font)))),
  );
  const [names = 0, ...others] = fitWidths(
    [longest, ...groups],
    chartWidth * share - GROUP_DISTANCE * levels.length,
  );
  return { names, groups: others };
}

/**
 * Returns the indexes of the names that may be the widest. Measuring thousands of names would take seconds.
 */
function likelyWidest(names: readonly string[]): number[] {
  const places = Array.from(names.keys());
  if (names.length <= MAX_MEASURED) return places;
  const most = names.reduce((letters, { length }) => Math.max(letters, length), 0);
  const isLong = (place: number) => (names[place]?.length ?? 0) >= most * ALMOST;
  return places.filter(isLong).slice(0, MAX_MEASURED);
}

export function layOutMembers(input: MainAxisInput, { names, levels }: Categories): MainAxis {
  const { font, measure, isVertical, options } = input;
  const rotation = isVertical ? 0 : options.labels?.rotation;
  // Beside the plot, include the bold letters of the selected name. Below the plot, ignore them, so that a
  // selection doesn't move the other names.
  const fontOf = (name: string, index: number) =>
    isVertical && isHighlighted(options, index, name) ? toBold(font) : font;
  const longest = Math.max(
    ...likelyWidest(names).map((index) => {
      const name = names[index] ?? "";
      return measure(name, fontOf(name, index));
    }),
    0,
  );
  const widths = widthsBeside(input, longest, levels);
  const members = {
    names,
    isGrouped: levels.length > 0,
    maxLabelLength: rotation
      ? rotatedSize(0, font, rotation)[0]
      : Math.min(longest, MAX_LABEL_WIDTH),
    widest: widths.names,
  };
  const window = windowOf(input, members);
  const room = roomFor(input, members, window);
  const labels = makeMemberLabels(input, names, window, room);
  const isPart = window.max - window.min < names.length - 1;
  const isStaggered = window.staggerLines === 2 && room.rotation === 0;
  const shown = isPart || isStaggered ? labels : removeCrowdedLabels(labels, input, room);
  return {
    showsMembers: true,
    range: { min: window.min - 0.5, max: window.max + 0.5 },
    pointRange: 1,
    labels: shown,
    depth: depthOf(shown, input, window),
    levels: levels.map((groups, level) => ({
      groups,
      depth: isVertical ? (widths.groups[level] ?? 0) + GROUP_DISTANCE : lineHeight(font),
    })),
    ...(isPart && { window: { ...window, count: names.length } }),
  };
}
