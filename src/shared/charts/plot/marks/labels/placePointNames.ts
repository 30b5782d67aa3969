import { type Box, bottom, overlap, right } from "../../../shapes.ts";
import type { PointLabel } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import { Obstacles } from "./Obstacles.ts";
import { centreLabel, type PlacedLabel } from "./placeLabel.ts";
import { moveBeside } from "./sides.ts";

/** The possible sides for a name. The first one that has room is used. */
const SIDES = ["top", "right", "bottom", "left"] as const;

/**
 * Whether a name is inside the plot. On the right, it may extend beyond the plot, up to the edge of the
 * chart.
 */
function isWithin({ plot, width }: Layout, box: Box): boolean {
  return (
    box.left >= plot.left &&
    box.top >= plot.top &&
    right(box) <= width &&
    bottom(box) <= bottom(plot)
  );
}

/**
 * Places the names of points in a scatter chart. A name is left out if it would cover other names or points
 * on each side.
 */
export function placePointNames(
  layout: Layout,
  anchorOf: (label: PointLabel) => Box | undefined,
): PlacedLabel[] {
  const anchored = layout.labels.flatMap((label) => {
    const point = label.series.type.labels === "beside" ? anchorOf(label) : undefined;
    return point ? [{ label, point }] : [];
  });
  const points = new Obstacles(anchored.map(({ point }) => point));
  const placed: PlacedLabel[] = [];
  for (const { label, point } of anchored) {
    const box = SIDES.map((side) => moveBeside(centreLabel(label, point, 0), point, side)).find(
      (place) =>
        isWithin(layout, place) &&
        !points.findOverlapping(place) &&
        !placed.some((other) => overlap(other.box, place)),
    );
    if (box) placed.push({ label, box, isInside: false, rotation: 0 });
  }
  return placed;
}
