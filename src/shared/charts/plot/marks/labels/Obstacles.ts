import { type Box, overlaps, right } from "../../../shapes.ts";
import { moveBeside, type Side } from "./moveBeside.ts";

/**
 * Boxes that labels must not cover. They are sorted by their left edges, so that a search checks only those
 * nearby.
 */
export class Obstacles {
  readonly #boxes: readonly Box[];
  readonly #widest: number;

  constructor(boxes: readonly Box[]) {
    this.#boxes = boxes.toSorted((one, other) => one.left - other.left);
    this.#widest = boxes.reduce((widest, { width }) => Math.max(widest, width), 0);
  }

  /** Returns undefined if the box covers no obstacle. */
  findOverlapping(box: Box): Box | undefined {
    for (let index = this.#findFirstIndex(box.left - this.#widest); ; index++) {
      const other = this.#boxes[index];
      if (!other || other.left >= right(box)) return undefined;
      if (overlaps(other, box)) return other;
    }
  }

  /** Moves the box in this direction until it covers no obstacle. */
  movePastObstacles(box: Box, side: Side): Box {
    let clear = box;
    for (let other = this.findOverlapping(box); other; other = this.findOverlapping(clear)) {
      clear = moveBeside(clear, other, side);
    }
    return clear;
  }

  #findFirstIndex(minLeft: number): number {
    let [from, to] = [0, this.#boxes.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if ((this.#boxes[middle]?.left ?? 0) < minLeft) from = middle + 1;
      else to = middle;
    }
    return from;
  }
}
