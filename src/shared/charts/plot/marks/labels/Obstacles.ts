import { type Box, overlap, right } from "../../../shapes.ts";
import { beside, type Side } from "./sides.ts";

/** What labels keep clear of: boxes sorted by where they start, of which a few lie near a place. */
export class Obstacles {
  readonly #boxes: readonly Box[];
  readonly #widest: number;

  constructor(boxes: readonly Box[]) {
    this.#boxes = boxes.toSorted((one, other) => one.left - other.left);
    this.#widest = boxes.reduce((widest, { width }) => Math.max(widest, width), 0);
  }

  /** One that a box would cover. */
  hitBy(box: Box): Box | undefined {
    for (let index = this.#firstFrom(box.left - this.#widest); ; index++) {
      const other = this.#boxes[index];
      if (!other || other.left >= right(box)) return undefined;
      if (overlap(other, box)) return other;
    }
  }

  /** The box as far to this side as it has to go to cover none of them. */
  past(box: Box, side: Side): Box {
    let clear = box;
    for (let other = this.hitBy(box); other; other = this.hitBy(clear)) {
      clear = beside(clear, other, side);
    }
    return clear;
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
