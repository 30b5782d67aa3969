import { hideOverlappingLabels } from "../../../overlap.ts";
import type { Box } from "../../../shapes.ts";
import type { PointLabel } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import type { Series } from "../../series.ts";
import { areLabelsCrowded, type ColumnSlot, fitsRotated } from "../column.ts";
import { Obstacles } from "./Obstacles.ts";
import {
  type Anchor,
  type PlacedLabel,
  placeBeyondObstacles,
  placeInsideEnd,
  placeLabel,
  trimLabelBox,
} from "./placeLabel.ts";
import { placePointNames } from "./placePointNames.ts";

/**
 * Removes the labels of all blocks if one of them has no room. Otherwise, the largest numbers would be
 * missing, because they are the longest.
 */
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
 * Usually, labels are beyond the ends of their points. The labels of columns have no room there if they are
 * too wide, or would cover markers or the labels of lines. All of them then change:
 *
 * - They are inside their columns. If the columns are thin, the text runs along them.
 * - If a column is too short for its label, the label is beyond the column and everything else that is there.
 * - If columns are too thin for any label, labels stay next to them, and may replace those of markers and
 *   lines. Further away, users could not see to which column a label belongs.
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
    isCrowded && !atColumns.every(({ label, anchor }) => fitsRotated(anchor, label));
  const others = anchored.flatMap(({ label: { series }, usual }) =>
    usual && !series.type.hasColumns && !areTooThin ? [usual.box] : [],
  );
  const inWay = new Obstacles([...markers, ...others]);
  const isThin = atColumns.some(({ label, anchor }) => label.width > anchor.width);
  const { view } = layout;
  const areInside =
    view && "areInside" in view
      ? view.areInside
      : atColumns.some(({ usual }) => usual && inWay.findOverlapping(usual.box));
  const haveRoom = !isCrowded && !areInside;
  return anchored.flatMap(({ label, anchor, usual }) => {
    if (!isAtColumn(label) || (usual && haveRoom)) return usual ?? [];
    // The options ask for a label in the middle of the column.
    if (usual?.isInside && !inWay.findOverlapping(usual.box)) return usual;
    const inside = placeInsideEnd(layout, label, anchor, isThin, inWay);
    return inside ?? placeBeyondObstacles(layout, label, anchor, isCrowded, inWay) ?? [];
  });
}

/** If labels overlap, those of earlier series are kept. Within a series, those of the largest values are. */
function rankOf({ series, index, options }: PointLabel): number {
  return options.labelrank ?? -series.index - 1 / (1 + Math.abs(series.ys[index] ?? 0));
}

/** Returns the labels that can be shown without covering each other. */
export function placeLabels(
  layout: Layout,
  slots: ReadonlyMap<Series, ColumnSlot>,
  anchorOf: (label: PointLabel) => Anchor | undefined,
  markers: readonly Box[],
): PlacedLabel[] {
  const isCrowded = areLabelsCrowded(layout.labels, slots, layout.isInverted);
  const placed = placeAtPoints(layout, anchorOf, markers, isCrowded);
  const free = placed.filter(({ label }) => label.options.allowOverlap);
  const others = placed
    .filter(({ label }) => !label.options.allowOverlap)
    .map((one) => ({
      ...one,
      box: trimLabelBox(layout, one, slots.get(one.label.series)?.width),
      rank: rankOf(one.label),
    }));
  return [
    ...free,
    ...hideOverlappingLabels(withoutPartlyLabelled(layout, others)),
    ...placePointNames(layout, anchorOf),
  ];
}
