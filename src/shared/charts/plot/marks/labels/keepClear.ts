import { type Box, bottom, overlap, right } from "../../../shapes.ts";
import { type PointLabel, standsBelow } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import {
  type Anchor,
  isBesideNames,
  type PlacedLabel,
  placeInEnd,
  placeUpright,
} from "./placeLabel.ts";

/** Whether it stands at a marker or a line, and not at a column. */
function isOther({ series }: PointLabel): boolean {
  return !series.type.hasColumns;
}

/** What something at the end of a column leaves free of it. */
function restOf(anchor: Anchor, taken: Box, isBelow: boolean, isInverted: boolean): Anchor {
  if (isInverted) {
    const left = isBelow ? Math.max(anchor.left, right(taken)) : anchor.left;
    const end = isBelow ? right(anchor) : Math.min(right(anchor), taken.left);
    return { ...anchor, left, width: end - left };
  }
  const top = isBelow ? anchor.top : Math.max(anchor.top, bottom(taken));
  const end = isBelow ? Math.min(bottom(anchor), taken.top) : bottom(anchor);
  return { ...anchor, top, height: end - top };
}

/** In the end of its column, clear of all that is in its way there. */
function placeWithin(
  inWay: readonly Box[],
  layout: Layout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const upright = layout.isInverted ? undefined : placeUpright(layout, label, anchor);
  const placed = placeInEnd(layout, label, anchor) ?? upright;
  if (!placed?.isInside) return undefined;
  const other = inWay.find((box) => overlap(box, placed.box));
  if (!other) return placed;
  const isBelow = (label.series.ys[label.index] ?? 0) < 0;
  return placeWithin(inWay, layout, label, restOf(anchor, other, isBelow, layout.isInverted));
}

function isPercentage({ text }: PointLabel): boolean {
  return text.includes("%");
}

/**
 * Where others have figures like those of columns, nobody would know whose stands beyond a column. So if one
 * of a series has moved into its column, all do. An axis of their own may be one of euros, too.
 */
function moveAlike(
  { labels }: Layout,
  placed: readonly PlacedLabel[],
  moved: readonly PlacedLabel[],
  moveIn: (one: PlacedLabel) => PlacedLabel,
): readonly PlacedLabel[] {
  const areOthersPercentages = new Set(labels.filter(isOther).map(isPercentage));
  const series = new Set(moved.map(({ label }) => label.series));
  const isLeft = ({ label, isInside, rotation }: PlacedLabel) =>
    series.has(label.series) &&
    areOthersPercentages.has(isPercentage(label)) &&
    !isInside &&
    rotation === 0;
  return placed.map((one) => (isLeft(one) ? moveIn(one) : one));
}

/** Further from zero, beyond all that is in its way, if there is room. */
function placeBeyond(layout: Layout, one: PlacedLabel, inWay: readonly Box[]): PlacedLabel {
  const other = inWay.find((box) => overlap(box, one.box));
  if (!other) return one;
  const isBelow = standsBelow(one.label);
  const { width, height } = one.box;
  const box = layout.isInverted
    ? { ...one.box, left: isBelow ? other.left - width : right(other) }
    : { ...one.box, top: isBelow ? bottom(other) : other.top - height };
  const isAboveNames = box.top >= 0 && bottom(box) <= bottom(layout.plot);
  if (!isAboveNames || !isBesideNames(layout, box)) return one;
  return placeBeyond(layout, { ...one, box }, inWay);
}

/** Beyond a column that is too short for its label stand both, its own first. */
function showBoth(layout: Layout, placed: readonly PlacedLabel[]): readonly PlacedLabel[] {
  const placeOf = ({ label: { series, index } }: PlacedLabel) => series.xs[index];
  const ofColumns = placed.filter(
    ({ label, isInside, rotation }) => !isOther(label) && !isInside && rotation === 0,
  );
  const beyond = new Map(ofColumns.map((one) => [placeOf(one), one]));
  return placed.map((one) => {
    const before = isOther(one.label) ? beyond.get(placeOf(one)) : undefined;
    return before ? placeBeyond(layout, one, [before.box]) : one;
  });
}

/**
 * Moves labels further into their columns that would hide a marker, or the figures of markers and lines: the
 * plan that was just missed.
 */
export function keepClear(
  markers: readonly Box[],
  layout: Layout,
  placed: readonly PlacedLabel[],
  anchorOf: (label: PointLabel) => Anchor | undefined,
): readonly PlacedLabel[] {
  const inWay = [...markers, ...placed.filter(({ label }) => isOther(label)).map(({ box }) => box)];
  const moveIn = (one: PlacedLabel) => {
    const anchor = anchorOf(one.label);
    const within = anchor && placeWithin(inWay, layout, one.label, anchor);
    if (!anchor || within || one.rotation === 0 || one.isInside) return within ?? one;
    // An upright label is that of a column, also beyond a marker. Further away, it would be that of another.
    const isBeside = ({ left, width }: Box) =>
      Math.abs(left + width / 2 - anchor.left - anchor.width / 2) < anchor.width;
    return placeBeyond(layout, one, inWay.filter(isBeside));
  };
  const isInWay = ({ label, box }: PlacedLabel) =>
    !isOther(label) && !label.series.stack && inWay.some((other) => overlap(other, box));
  const clear = placed.map((one) => (isInWay(one) ? moveIn(one) : one));
  const moved = clear.filter((one, index) => one !== placed[index]);
  return showBoth(layout, moveAlike(layout, clear, moved, moveIn));
}
