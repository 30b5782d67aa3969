import { type Box, bottom, overlaps, right } from "../../../shapes.ts";
import type { PlotLayout } from "../../layOutPlot.ts";
import type { PointLabel } from "../../pointLabels.ts";
import { moveBeside } from "./moveBeside.ts";
import { Obstacles } from "./Obstacles.ts";
import { centerLabel, type PlacedLabel } from "./placeLabel.ts";

/** The possible sides for a name. The first one that has room is used. */
const SIDES = ["top", "right", "bottom", "left"] as const;

/**
 * Whether a name is inside the plot. On the right, it may extend beyond the plot, up to the edge of the
 * chart.
 */
function isNameInChart({ plot, width }: PlotLayout, box: Box): boolean {
  return (
    box.left >= plot.left &&
    box.top >= plot.top &&
    right(box) <= width &&
    bottom(box) <= bottom(plot)
  );
}

/**
 * Places the names of points in a scatter chart. A name is left out if there are other names or points on all
 * sides of its point.
 */
export function placePointNames(
  layout: PlotLayout,
  anchorOf: (label: PointLabel) => Box | undefined,
): PlacedLabel[] {
  const anchored = layout.labels.flatMap((label) => {
    const point = label.series.type.labelPlacement === "beside" ? anchorOf(label) : undefined;
    return point ? [{ label, point }] : [];
  });
  const points = new Obstacles(anchored.map(({ point }) => point));
  const placed: PlacedLabel[] = [];
  for (const { label, point } of anchored) {
    const box = SIDES.map((side) => moveBeside(centerLabel(label, point, 0), point, side)).find(
      (place) =>
        isNameInChart(layout, place) &&
        !points.findOverlapping(place) &&
        !placed.some((other) => overlaps(other.box, place)),
    );
    if (box) placed.push({ label, box, isInside: false, rotation: 0 });
  }
  return placed;
}
