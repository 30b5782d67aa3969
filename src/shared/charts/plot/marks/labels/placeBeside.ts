import { type Box, bottom, overlap, right } from "../../../shapes.ts";
import type { PointLabel } from "../../labels.ts";
import type { Layout } from "../../layout.ts";
import type { PlacedLabel } from "./placeLabel.ts";

const DISTANCE = 2;

/** Places beside a point, the usual one first. */
function placesBeside({ width, height }: PointLabel, point: Box): readonly Box[] {
  const middle = point.left + (point.width - width) / 2;
  const level = point.top + (point.height - height) / 2;
  return [
    { left: middle, top: point.top - DISTANCE - height },
    { left: right(point) + DISTANCE, top: level },
    { left: middle, top: bottom(point) + DISTANCE },
    { left: point.left - DISTANCE - width, top: level },
  ].map((corner) => ({ ...corner, width, height }));
}

/** Names may reach over the free edges of the plot, not over what its axes say. */
function isWithin({ plot, width }: Layout, box: Box): boolean {
  return (
    box.left >= plot.left &&
    box.top >= plot.top &&
    right(box) <= width &&
    bottom(box) <= bottom(plot)
  );
}

/** Boxes sorted by where they start, of which a few lie near a place. */
class Obstacles {
  readonly #boxes: readonly Box[];
  readonly #widest: number;

  constructor(boxes: readonly Box[]) {
    this.#boxes = boxes.toSorted((one, other) => one.left - other.left);
    this.#widest = boxes.reduce((widest, { width }) => Math.max(widest, width), 0);
  }

  isHit(box: Box): boolean {
    for (let index = this.#firstFrom(box.left - this.#widest); ; index++) {
      const other = this.#boxes[index];
      if (!other || other.left >= right(box)) return false;
      if (overlap(other, box)) return true;
    }
  }

  #firstFrom(left: number): number {
    let [from, to] = [0, this.#boxes.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if ((this.#boxes[middle]?.left ?? 0) < left) from = middle + 1;
      else to = middle;
    }
    return from;
  }
}

/** Names of lone points, each where it covers neither another name nor another point. */
export function placeBeside(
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
    const box = placesBeside(label, point).find(
      (place) =>
        isWithin(layout, place) &&
        !points.isHit(place) &&
        !placed.some((other) => overlap(other.box, place)),
    );
    if (box) placed.push({ label, box, isInside: false, rotation: 0, rank: 0 });
  }
  return placed;
}
