import { hideOverlappingLabels } from "../../../overlap.ts";
import type { Box } from "../../../shapes.ts";
import type { PointLabel } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import type { Series } from "../../series.ts";
import { type ColumnSlot, crowdedSeries } from "../column.ts";
import { keepClear } from "./keepClear.ts";
import { placeBeside } from "./placeBeside.ts";
import { type Anchor, type PlacedLabel, placeLabel, placeUpright } from "./placeLabel.ts";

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

/** The labels that can be read, each at its point. */
export function placeLabels(
  layout: Layout,
  slots: ReadonlyMap<Series, ColumnSlot>,
  anchorOf: (label: PointLabel) => Anchor | undefined,
  markers: readonly Box[],
): PlacedLabel[] {
  const crowded = crowdedSeries(layout.labels, slots, layout.isInverted);
  const placed = layout.labels.flatMap((label) => {
    const anchor = label.series.type.labels === "beside" ? undefined : anchorOf(label);
    if (!anchor) return [];
    const place = crowded.has(label.series) ? placeUpright : placeLabel;
    return place(layout, label, anchor) ?? [];
  });
  const clear = keepClear(markers, layout, placed, anchorOf);
  const free = clear.filter(({ label }) => label.options.allowOverlap);
  const others = clear.filter(({ label }) => !label.options.allowOverlap);
  return [
    ...free,
    ...hideOverlappingLabels(withoutPartlyLabelled(layout, others)),
    ...placeBeside(layout, anchorOf),
  ];
}
