import { hideOverlappingLabels } from "../../../hideOverlappingLabels.ts";
import type { Box } from "../../../shapes.ts";
import type { PlotLayout } from "../../layOutPlot.ts";
import type { PointLabel } from "../../pointLabels.ts";
import type { Series } from "../../series.ts";
import { areLabelsCrowded, type ColumnLayout, hasRoomForRotatedLabel } from "../column.ts";
import { Obstacles } from "./Obstacles.ts";
import {
  type Anchor,
  type PlacedLabel,
  placeBeyondObstacles,
  placeInsideColumn,
  placeLabel,
  trimLabelBox,
} from "./placeLabel.ts";
import { placePointNames } from "./placePointNames.ts";

/**
 * Blocks have either all of their labels or none. Otherwise, the largest numbers would be missing, because
 * they are the longest.
 */
function removeIncompleteLabels({ labels }: PlotLayout, placed: readonly PlacedLabel[]) {
  const countOf = (all: readonly { readonly series: Series }[], series: Series) =>
    all.filter((label) => label.series === series).length;
  const partly = new Set(
    labels.flatMap(({ series }) =>
      series.type.labelPlacement === "at ends, all or none" ? [series] : [],
    ),
  );
  for (const series of partly) {
    const shown = placed.map(({ label }) => label);
    if (countOf(shown, series) === countOf(labels, series)) partly.delete(series);
  }
  return placed.filter(({ label }) => !partly.has(label.series));
}

function isAtColumn({ series }: PointLabel): boolean {
  return series.type.hasColumns && !series.valueRanges;
}

/**
 * Usually, labels are beyond the ends of their points. If the labels of columns have no room there, because
 * they are too wide, or would cover markers or the labels of lines, all labels of columns change:
 *
 * - They are inside their columns. In thin columns, they are rotated.
 * - If a column is too short for its label, the label is beyond the column and beyond all obstacles.
 * - If the columns are too thin for any label, labels stay next to their columns, and may replace the labels
 *   of markers and lines. Further away, it would be unclear to which column a label belongs.
 */
function placeAtPoints(
  layout: PlotLayout,
  anchorOf: (label: PointLabel) => Anchor | undefined,
  markers: readonly Box[],
  isCrowded: boolean,
): PlacedLabel[] {
  const anchored = layout.labels.flatMap((label) => {
    const anchor = label.series.type.labelPlacement === "beside" ? undefined : anchorOf(label);
    return anchor ? [{ label, anchor, usual: placeLabel(layout, label, anchor) }] : [];
  });
  const atColumns = anchored.filter(({ label }) => isAtColumn(label));
  const areTooThin =
    isCrowded && !atColumns.every(({ label, anchor }) => hasRoomForRotatedLabel(anchor, label));
  const others = anchored.flatMap(({ label: { series }, usual }) =>
    usual && !series.type.hasColumns && !areTooThin ? [usual.box] : [],
  );
  const obstacles = new Obstacles([...markers, ...others]);
  const isThin = atColumns.some(({ label, anchor }) => label.width > anchor.width);
  const { scrollPosition } = layout;
  const areInside =
    scrollPosition && "areLabelsInside" in scrollPosition
      ? scrollPosition.areLabelsInside
      : atColumns.some(({ usual }) => usual && obstacles.findOverlapping(usual.box));
  const haveRoom = !isCrowded && !areInside;
  return anchored.flatMap(({ label, anchor, usual }) => {
    if (!isAtColumn(label) || (usual && haveRoom)) return usual ?? [];
    // The options place this label in the middle of its column, and nothing is in the way.
    if (usual?.isInside && !obstacles.findOverlapping(usual.box)) return usual;
    const inside = placeInsideColumn(layout, label, anchor, isThin, obstacles);
    return inside ?? placeBeyondObstacles(layout, label, anchor, isCrowded, obstacles) ?? [];
  });
}

/** If labels overlap, those of earlier series are shown and, within a series, those of the largest values. */
function getLabelRank({ series, index, options }: PointLabel): number {
  return options.labelrank ?? -series.index - 1 / (1 + Math.abs(series.ys[index] ?? 0));
}

export function placeLabels(
  layout: PlotLayout,
  columnLayouts: ReadonlyMap<Series, ColumnLayout>,
  anchorOf: (label: PointLabel) => Anchor | undefined,
  markers: readonly Box[],
): PlacedLabel[] {
  const isCrowded = areLabelsCrowded(layout.labels, columnLayouts, layout.isInverted);
  const placed = placeAtPoints(layout, anchorOf, markers, isCrowded);
  const free = placed.filter(({ label }) => label.options.allowOverlap);
  const others = placed
    .filter(({ label }) => !label.options.allowOverlap)
    .map((one) => ({
      ...one,
      box: trimLabelBox(layout, one, columnLayouts.get(one.label.series)?.width),
      rank: getLabelRank(one.label),
    }));
  return [
    ...free,
    ...hideOverlappingLabels(removeIncompleteLabels(layout, others)),
    ...placePointNames(layout, anchorOf),
  ];
}
