import { hideOverlappingLabels } from "../../../overlap.ts";
import type { Box } from "../../../shapes.ts";
import type { PointLabel } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import type { Series } from "../../series.ts";
import { areCrowded, type ColumnSlot, holdsUpright } from "../column.ts";
import { Obstacles } from "./Obstacles.ts";
import { placeBeside } from "./placeBeside.ts";
import {
  type Anchor,
  type PlacedLabel,
  placeFurther,
  placeInEnd,
  placeLabel,
  withoutAir,
} from "./placeLabel.ts";

/** If only the short figures of blocks fitted, the largest ones would seem to be missing. */
function withoutPartlyLabelled({ labels }: Layout, placed: readonly PlacedLabel[]) {
  const countOf = (all: readonly { readonly series: Series }[], series: Series) =>
    all.filter((label) => label.series === series).length;
  const partly = new Set(
    labels.flatMap(({ series }) => (series.type.labels === "at ends, all or none" ? [series] : [])),
  );
  for (const series of partly) {
    const shown = placed.map(({ label }) => label);
    if (countOf(shown, series) === countOf(labels, series)) partly.delete(series);
  }
  return placed.filter(({ label }) => !partly.has(label.series));
}

function isAtColumn({ series }: PointLabel): boolean {
  return series.type.hasColumns && !series.stack;
}

/**
 * Labels stand beyond the ends of their points. If those of columns have no room there, beside each other,
 * markers, and the labels of markers and lines, all of them stand in their columns, upright if these are
 * thin. Where a column is too short for that, its label stands beyond it and whatever else stands there.
 * Only columns too thin for any label keep theirs next to them, before those of markers and lines: far above,
 * nobody would know whose they are.
 */
function placeAtPoints(
  layout: Layout,
  anchorOf: (label: PointLabel) => Anchor | undefined,
  markers: readonly Box[],
  isCrowded: boolean,
): PlacedLabel[] {
  const anchored = layout.labels.flatMap((label) => {
    const anchor = label.series.type.labels === "beside" ? undefined : anchorOf(label);
    return anchor ? [{ label, anchor, usual: placeLabel(layout, label, anchor) }] : [];
  });
  const atColumns = anchored.filter(({ label }) => isAtColumn(label));
  const areTooThin =
    isCrowded && !atColumns.every(({ label, anchor }) => holdsUpright(anchor, label));
  const others = anchored.flatMap(({ label: { series }, usual }) =>
    usual && !series.type.hasColumns && !areTooThin ? [usual.box] : [],
  );
  const inWay = new Obstacles([...markers, ...others]);
  const isThin = atColumns.some(({ label, anchor }) => label.width > anchor.width);
  const { view } = layout;
  const areInside =
    view && "areInside" in view
      ? view.areInside
      : atColumns.some(({ usual }) => usual && inWay.hitBy(usual.box));
  const haveRoom = !isCrowded && !areInside;
  return anchored.flatMap(({ label, anchor, usual }) => {
    if (!isAtColumn(label) || (usual && haveRoom)) return usual ?? [];
    // Somebody wants it in the middle of its column.
    if (usual?.isInside && !inWay.hitBy(usual.box)) return usual;
    const inside = placeInEnd(layout, label, anchor, isThin, inWay);
    return inside ?? placeFurther(layout, label, anchor, isCrowded, inWay) ?? [];
  });
}

/** Earlier series keep their labels, and within a series the values that stand out. */
function rankOf({ series, index, options }: PointLabel): number {
  return options.labelrank ?? -series.index - 1 / (1 + Math.abs(series.ys[index] ?? 0));
}

/** The labels that can be read, each at its point. */
export function placeLabels(
  layout: Layout,
  slots: ReadonlyMap<Series, ColumnSlot>,
  anchorOf: (label: PointLabel) => Anchor | undefined,
  markers: readonly Box[],
): PlacedLabel[] {
  const isCrowded = areCrowded(layout.labels, slots, layout.isInverted);
  const placed = placeAtPoints(layout, anchorOf, markers, isCrowded);
  const free = placed.filter(({ label }) => label.options.allowOverlap);
  const others = placed
    .filter(({ label }) => !label.options.allowOverlap)
    .map((one) => ({
      ...one,
      box: withoutAir(layout, one, slots.get(one.label.series)?.width),
      rank: rankOf(one.label),
    }));
  return [
    ...free,
    ...hideOverlappingLabels(withoutPartlyLabelled(layout, others)),
    ...placeBeside(layout, anchorOf),
  ];
}
