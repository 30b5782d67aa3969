import type { DataGridLayout } from "./layout.ts";
import { hasStill, type ReadPlace } from "./startPosition.ts";

/** Few people drill deeper than this, and each place remembers the members around it. */
const MOST_PLACES = 5;

/**
 * Where the user of a grid has left it: for what is below a member, or for the chart of the same. It
 * outlives the view.
 */
export class ReadPlaces {
  #places: readonly ReadPlace[] = [];

  leave(place: ReadPlace): void {
    this.#places = [...this.#places, place].slice(-MOST_PLACES);
  }

  /** The place in what is on show again, or else the last one. Those that came after it are forgotten. */
  return(layout: DataGridLayout): ReadPlace | undefined {
    const isBack = (place: ReadPlace) => place.members.length > 0 && hasStill(layout, place);
    const found = this.#places.findLast(isBack);
    if (!found) return this.#places.at(-1);
    this.#places = this.#places.slice(0, this.#places.indexOf(found));
    return found;
  }

  /** In another order, all begins anew. */
  forget(): void {
    this.#places = this.#places.slice(-1);
  }
}
