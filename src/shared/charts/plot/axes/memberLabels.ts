import { hideOverlappingLabels } from "../../hideOverlappingLabels.ts";
import { lineHeight, toBold, wrapText } from "../../text.ts";
import { isMemberHighlighted } from "./categories.ts";
import type { VisibleMembers } from "./findVisibleMembers.ts";
import {
  getDistanceFromAxisStart,
  getMaxRotatedLength,
  keepLabelInChart,
  type MainAxisInput,
  type MainLabel,
} from "./mainAxis.ts";

/** In pixels, between two names. */
export const LABEL_GAP = 6;

export interface LabelSpace {
  readonly width: number;
  readonly lines: number;
  /** In degrees. 0 if the names are not rotated. */
  readonly rotation: number;
  /** Whether a long name can use space that its short neighbours don't need. */
  readonly canUseNeighborSpace: boolean;
}

/** Returns how wide this name can be before it touches a neighbour in the same row. */
function getWidthBetweenNeighbors(
  input: MainAxisInput,
  names: readonly string[],
  { min, max, labelRows }: VisibleMembers,
  averageWidth: number,
  index: number,
): number {
  const { length, spaceBefore, spaceAfter, font, measure } = input;
  const memberWidth = length / (max - min + 1);
  const position = (index - min + 0.5) * memberWidth;
  const distance = memberWidth * labelRows - LABEL_GAP;
  const reachTo = (neighbour: number) =>
    distance - Math.min(measure(names[neighbour] ?? "", font), averageWidth) / 2;
  const hasPrevious = index - labelRows >= min;
  const hasNext = index + labelRows <= max;
  const left = hasPrevious ? reachTo(index - labelRows) : position + spaceBefore;
  const right = hasNext ? reachTo(index + labelRows) : length - position + spaceAfter;
  // The first and last name can move to the side, so they don't need equal space on both sides.
  return Math.min(left + right, hasPrevious ? left * 2 : Infinity, hasNext ? right * 2 : Infinity);
}

/**
 * Shortens a name. If the rest would look like the name of a neighbour, its last words are kept as well:
 * "Sto…1002".
 */
function shortenName(
  names: readonly string[],
  index: number,
  wrapTo: (ending?: string) => readonly string[],
): readonly string[] {
  const name = names[index] ?? "";
  const lines = wrapTo();
  const shortened = lines.join(" ");
  if (shortened === name) return lines;
  const neighbors = [names[index - 1], names[index + 1]];
  const commonLength = Math.max(
    ...neighbors.map((other = "") => getCommonPrefixLength(name, other)),
  );
  // Don't count the "…" at the end of the shortened name.
  return shortened.length - 1 > commonLength
    ? lines
    : wrapTo(name.slice(findStartOfWord(name, commonLength)));
}

/**
 * Returns the start of the word at this index. Japanese and Chinese have no spaces, so each letter counts as
 * a word.
 */
function findStartOfWord(name: string, index: number): number {
  const letters = /[^\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]*$/u;
  return Math.max(name.lastIndexOf(" ", index) + 1, name.slice(0, index).search(letters));
}

function getCommonPrefixLength(one: string, other: string): number {
  let count = 0;
  while (count < one.length && one[count] === other[count]) count++;
  return count;
}

export function makeMemberLabels(
  input: MainAxisInput,
  names: readonly string[],
  visibleMembers: VisibleMembers,
  space: LabelSpace,
): MainLabel[] {
  const { options, length, isVertical, measure } = input;
  const range = { min: visibleMembers.min - 0.5, max: visibleMembers.max + 0.5 };
  const labels: MainLabel[] = [];
  for (let index = Math.ceil(range.min); index <= Math.floor(range.max); index++) {
    const name = names[index];
    if (name === undefined) continue;
    const isBold = isMemberHighlighted(options, index, name);
    const font = isBold ? toBold(input.font) : input.font;
    const position = getDistanceFromAxisStart(index, range, length);
    const maxWidth = space.canUseNeighborSpace
      ? getWidthBetweenNeighbors(input, names, visibleMembers, space.width, index)
      : Math.min(
          space.width,
          space.rotation ? getMaxRotatedLength(position, space.rotation, input) : Infinity,
        );
    const lines = shortenName(names, index, (ending) =>
      wrapText(name, maxWidth, space.lines, font, measure, ending),
    );
    const width = Math.max(...lines.map((text) => measure(text, font)));
    labels.push({
      position: isVertical || space.rotation ? position : keepLabelInChart(position, width, input),
      value: index,
      lines,
      row: space.rotation ? 0 : index % visibleMembers.labelRows,
      isBold,
      width,
      rotation: space.rotation,
    });
  }
  return labels;
}

/** If there is no room for all labels, keeps every second one, or every third one, and so on. */
export function removeCrowdedLabels(
  labels: readonly MainLabel[],
  input: MainAxisInput,
  space: LabelSpace,
): readonly MainLabel[] {
  // Don't measure the distance between the labels, because the first and the last one may have been moved
  // into the chart.
  const distance = input.length / labels.length;
  const widest = Math.max(...labels.map(({ width }) => width));
  const isNarrow = input.isVertical || space.rotation !== 0;
  const needed = isNarrow ? lineHeight(input.font) - 2 : widest + LABEL_GAP;
  const interval = Math.ceil(needed / distance);
  if (interval <= 1) return labels;
  const visibleLabels = labels.filter((label) => label.value % interval === 0 || label.isBold);
  if (isNarrow) return visibleLabels;
  const placed = visibleLabels.map((label) => {
    const { position, width, isBold } = label;
    const box = { left: position - width / 2, top: 0, width, height: 1 };
    return { ...label, box, rank: isBold ? 1 : 0 };
  });
  return hideOverlappingLabels(placed);
}
