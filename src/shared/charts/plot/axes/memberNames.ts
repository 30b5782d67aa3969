import { hideOverlappingLabels } from "../../overlap.ts";
import { lineHeight, toBold, wrap } from "../../text.ts";
import { isHighlighted } from "./categories.ts";
import {
  keepLabelInside,
  type MainAxisInput,
  type MainLabel,
  maxRotatedLength,
  toPixels,
} from "./mainAxis.ts";
import type { MemberWindow } from "./memberWindow.ts";

/** In pixels, between two names. */
export const LABEL_GAP = 6;

export interface LabelRoom {
  readonly width: number;
  readonly lines: number;
  /** In degrees. 0 if the names are not rotated. */
  readonly rotation: number;
  /** Whether a long name can use space that its short neighbours don't need. */
  readonly isShared: boolean;
}

/** Returns how wide this name can be before it touches a neighbour in the same row. */
function widthBetween(
  input: MainAxisInput,
  names: readonly string[],
  { min, max, staggerLines }: MemberWindow,
  share: number,
  index: number,
): number {
  const { length, before, after, font, measure } = input;
  const slot = length / (max - min + 1);
  const at = (index - min + 0.5) * slot;
  const distance = slot * staggerLines - LABEL_GAP;
  const reachTo = (neighbour: number) =>
    distance - Math.min(measure(names[neighbour] ?? "", font), share) / 2;
  const hasPrevious = index - staggerLines >= min;
  const hasNext = index + staggerLines <= max;
  const left = hasPrevious ? reachTo(index - staggerLines) : at + before;
  const right = hasNext ? reachTo(index + staggerLines) : length - at + after;
  // The first and last name can move to the side, so they don't need equal space on both sides.
  return Math.min(left + right, hasPrevious ? left * 2 : Infinity, hasNext ? right * 2 : Infinity);
}

/**
 * Shortens a name. If the rest would look like the name of a neighbour, its last words are kept as well:
 * "Sto…1002".
 */
function fitName(
  names: readonly string[],
  index: number,
  wrapTo: (ending?: string) => readonly string[],
): readonly string[] {
  const name = names[index] ?? "";
  const lines = wrapTo();
  const written = lines.join(" ");
  if (written === name) return lines;
  const beside = [names[index - 1], names[index + 1]];
  const alike = Math.max(...beside.map((other = "") => commonPrefixLength(name, other)));
  // The last character is "…", which is not part of the name.
  return written.length - 1 > alike ? lines : wrapTo(name.slice(startOfWord(name, alike)));
}

/**
 * Returns the index at which the word at this index starts. Japanese and Chinese have no spaces, so each
 * letter counts as a word.
 */
function startOfWord(name: string, place: number): number {
  const letters = /[^\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]*$/u;
  return Math.max(name.lastIndexOf(" ", place) + 1, name.slice(0, place).search(letters));
}

function commonPrefixLength(one: string, other: string): number {
  let count = 0;
  while (count < one.length && one[count] === other[count]) count++;
  return count;
}

export function makeMemberLabels(
  input: MainAxisInput,
  names: readonly string[],
  window: MemberWindow,
  room: LabelRoom,
): MainLabel[] {
  const { options, length, isVertical, measure } = input;
  const range = { min: window.min - 0.5, max: window.max + 0.5 };
  const labels: MainLabel[] = [];
  for (let index = Math.ceil(range.min); index <= Math.floor(range.max); index++) {
    const name = names[index];
    if (name === undefined) continue;
    const isStrong = isHighlighted(options, index, name);
    const font = isStrong ? toBold(input.font) : input.font;
    const position = toPixels(index, range, length);
    const most = room.isShared
      ? widthBetween(input, names, window, room.width, index)
      : Math.min(
          room.width,
          room.rotation ? maxRotatedLength(position, room.rotation, input) : Infinity,
        );
    const lines = fitName(names, index, (ending) =>
      wrap(name, most, room.lines, font, measure, ending),
    );
    const width = Math.max(...lines.map((text) => measure(text, font)));
    labels.push({
      position: isVertical || room.rotation ? position : keepLabelInside(position, width, input),
      value: index,
      lines,
      row: room.rotation ? 0 : index % window.staggerLines,
      isStrong,
      width,
      rotation: room.rotation,
    });
  }
  return labels;
}

/** If there is no room for all labels, keeps every second one, or every third one, and so on. */
export function removeCrowdedLabels(
  labels: readonly MainLabel[],
  input: MainAxisInput,
  room: LabelRoom,
): readonly MainLabel[] {
  // Calculate the distance between labels from the length of the axis, because the first and last label may
  // have moved.
  const slot = input.length / labels.length;
  const widest = Math.max(...labels.map(({ width }) => width));
  const isNarrow = input.isVertical || room.rotation !== 0;
  const needed = isNarrow ? lineHeight(input.font) - 2 : widest + LABEL_GAP;
  const every = Math.ceil(needed / slot);
  if (every <= 1) return labels;
  const kept = labels.filter((label) => label.value % every === 0 || label.isStrong);
  if (isNarrow) return kept;
  const placed = kept.map((label) => {
    const { position, width, isStrong } = label;
    const box = { left: position - width / 2, top: 0, width, height: 1 };
    return { ...label, box, rank: isStrong ? 1 : 0 };
  });
  return hideOverlappingLabels(placed);
}
