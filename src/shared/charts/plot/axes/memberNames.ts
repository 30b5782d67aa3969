import { hideOverlappingLabels } from "../../overlap.ts";
import { lineHeight, strong, wrap } from "../../text.ts";
import { isSelected } from "./categories.ts";
import {
  keepInside,
  type MainAxisInput,
  type MainLabel,
  roomToLean,
  toPixels,
} from "./mainAxis.ts";
import type { MemberWindow } from "./memberWindow.ts";

/** Between two names. */
export const LABEL_GAP = 6;

/** What each name may take. */
export interface LabelRoom {
  readonly width: number;
  readonly lines: number;
  /** Degrees, where names are turned. */
  readonly rotation: number;
  /** A long name may take what short ones beside it leave over. */
  readonly isShared: boolean;
}

/** How wide the name at this place may be without running into those beside it on its line. */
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
  // At the ends of the line, a name may also move aside.
  return Math.min(left + right, hasPrevious ? left * 2 : Infinity, hasNext ? right * 2 : Infinity);
}

/** A name that is cut where it begins to differ from one beside it keeps its last words instead. */
function writeName(
  names: readonly string[],
  index: number,
  wrapTo: (ending?: string) => readonly string[],
): readonly string[] {
  const name = names[index] ?? "";
  const lines = wrapTo();
  const written = lines.join(" ");
  if (written === name) return lines;
  const beside = [names[index - 1], names[index + 1]];
  const alike = Math.max(...beside.map((other = "") => countAlike(name, other)));
  // The last letter that is written stands for those left out.
  return written.length - 1 > alike ? lines : wrapTo(name.slice(startOfWord(name, alike)));
}

/** Of the one around a letter. Japanese and Chinese have no blanks between words. */
function startOfWord(name: string, place: number): number {
  const letters = /[^\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]*$/u;
  return Math.max(name.lastIndexOf(" ", place) + 1, name.slice(0, place).search(letters));
}

function countAlike(one: string, other: string): number {
  let count = 0;
  while (count < one.length && one[count] === other[count]) count++;
  return count;
}

/** The names of the members in the window, each at its place. */
export function writeNames(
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
    const isStrong = isSelected(options, index, name);
    const font = isStrong ? strong(input.font) : input.font;
    const position = toPixels(index, range, length);
    const most = room.isShared
      ? widthBetween(input, names, window, room.width, index)
      : Math.min(room.width, room.rotation ? roomToLean(position, room.rotation, input) : Infinity);
    const lines = writeName(names, index, (ending) =>
      wrap(name, most, room.lines, font, measure, ending),
    );
    const width = Math.max(...lines.map((text) => measure(text, font)));
    labels.push({
      position: isVertical || room.rotation ? position : keepInside(position, width, input),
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

/** Every second, third … label where not all have room. */
export function thinOut(
  labels: readonly MainLabel[],
  input: MainAxisInput,
  room: LabelRoom,
): readonly MainLabel[] {
  // Not from label to label: the outer ones may have moved aside.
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
