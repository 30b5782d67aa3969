import { type Box, bottom, overlap, right } from "../../../shapes.ts";
import { type PointLabel, standsBelow } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import type { Series } from "../../series.ts";
import {
  type Anchor,
  isBesideNames,
  type PlacedLabel,
  placeInEnd,
  placeUpright,
} from "./placeLabel.ts";

/** What a marker at the end of a column leaves free of it. */
function restOf(anchor: Anchor, marker: Box, isBelow: boolean, isInverted: boolean): Anchor {
  if (isInverted) {
    const left = isBelow ? Math.max(anchor.left, right(marker)) : anchor.left;
    const end = isBelow ? right(anchor) : Math.min(right(anchor), marker.left);
    return { ...anchor, left, width: end - left };
  }
  const top = isBelow ? anchor.top : Math.max(anchor.top, bottom(marker));
  const end = isBelow ? Math.min(bottom(anchor), marker.top) : bottom(anchor);
  return { ...anchor, top, height: end - top };
}

/** In the end of its column, clear of all markers there. */
function placeWithin(
  markers: readonly Box[],
  layout: Layout,
  label: PointLabel,
  anchor: Anchor,
): PlacedLabel | undefined {
  const upright = layout.isInverted ? undefined : placeUpright(layout, label, anchor);
  const placed = placeInEnd(layout, label, anchor) ?? upright;
  if (!placed?.isInside) return undefined;
  const marker = markers.find((one) => overlap(one, placed.box));
  if (!marker) return placed;
  const isBelow = (label.series.ys[label.index] ?? 0) < 0;
  return placeWithin(markers, layout, label, restOf(anchor, marker, isBelow, layout.isInverted));
}

/** Further from zero, beyond the figure of a column, if there is room. */
function placeBeyond(layout: Layout, one: PlacedLabel, { box }: PlacedLabel): PlacedLabel {
  const isBelow = standsBelow(one.label);
  const { width, height } = one.box;
  const place = layout.isInverted
    ? { ...one.box, left: isBelow ? box.left - width : right(box) }
    : { ...one.box, top: isBelow ? bottom(box) : box.top - height };
  const isAboveNames = place.top >= 0 && bottom(place) <= bottom(layout.plot);
  return isAboveNames && isBesideNames(layout, place) ? { ...one, box: place } : one;
}

/**
 * Where markers have labels, too, nobody would know whose stands beyond a column. So if one of a series has
 * moved into its column, all do. Beyond one that is too short stand both, its own first.
 */
function tellApart(
  layout: Layout,
  placed: readonly PlacedLabel[],
  moved: ReadonlySet<Series>,
  moveIn: (one: PlacedLabel) => PlacedLabel,
): readonly PlacedLabel[] {
  const isBeyond = ({ label, isInside, rotation }: PlacedLabel) =>
    moved.has(label.series) && !isInside && rotation === 0;
  const all = placed.map((one) => (isBeyond(one) ? moveIn(one) : one));
  const placeOf = ({ series, index }: PointLabel) => series.xs[index];
  const ofShort = new Map(all.filter(isBeyond).map((one) => [placeOf(one.label), one]));
  return all.map((one) => {
    const before = one.label.series.type.hasColumns ? undefined : ofShort.get(placeOf(one.label));
    return before && overlap(before.box, one.box) ? placeBeyond(layout, one, before) : one;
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
  const ofOthers = placed.filter(({ label: { series } }) => !series.type.hasColumns);
  const inWay = [...markers, ...ofOthers.map(({ box }) => box)];
  const moveIn = (one: PlacedLabel) => {
    const anchor = anchorOf(one.label);
    return (anchor && placeWithin(inWay, layout, one.label, anchor)) ?? one;
  };
  const isInWay = ({ label: { series }, box }: PlacedLabel) =>
    series.type.hasColumns && !series.stack && inWay.some((other) => overlap(other, box));
  const clear = placed.map((one) => (isInWay(one) ? moveIn(one) : one));
  const moved = clear.filter((one, index) => one !== placed[index]);
  const haveMarkersLabels = layout.labels.some(({ series }) => !series.type.hasColumns);
  return haveMarkersLabels
    ? tellApart(layout, clear, new Set(moved.map(({ label }) => label.series)), moveIn)
    : clear;
}
