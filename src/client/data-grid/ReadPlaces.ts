import type { Position } from "../../shared/grid-cells/CellScroller.ts";
import type { GridModel } from "./GridModel.ts";
import type { DataGridLayout } from "./layout.ts";
import { ROW_HEIGHT } from "./sizes.ts";
import { hasStill, placeIn, type ReadPlace } from "./startPosition.ts";

/** Few people drill deeper than this, and each place remembers the members around it. */
const MOST_PLACES = 5;

type Shown = Pick<GridModel, "given" | "layout">;

/** How far a grid is scrolled, and whose row is the first in view. */
export interface NotedPlace extends Position {
  readonly member: string | undefined;
}

/**
 * Where the user of a grid has left it: for what is below a member, or for the chart of the same. It
 * outlives the view.
 */
export class ReadPlaces {
  readonly #noted: Map<number, NotedPlace>;
  readonly #id: number;
  #places: readonly ReadPlace[] = [];
  /** The answer in which the last one was left. */
  #leftIn: unknown;
  /** Where the server has led to, or else the start. Tomorrow that may be elsewhere. */
  led: Position = { scrollLeft: 0, scrollTop: 0 };

  /** Under this id, what is noted tells also a later opening of the same grid. */
  constructor(noted: Map<number, NotedPlace> = new Map(), id = 0) {
    this.#noted = noted;
    this.#id = id;
  }

  /** The grid has come to rest there. */
  note(layout: DataGridLayout, position: Position): void {
    const { scrollLeft, scrollTop } = this.led;
    const isLed = position.scrollLeft === scrollLeft && position.scrollTop === scrollTop;
    if (isLed) this.#noted.delete(this.#id);
    else this.#noted.set(this.#id, { ...position, member: memberAt(layout, position) });
  }

  leave({ given, layout }: Shown, position: Position): void {
    this.#places = [...this.#places, placeIn(layout, position)].slice(-MOST_PLACES);
    this.#leftIn = given;
  }

  /** The user has seen where the server leads to in this answer, and has gone on from there. */
  hasGoneOn({ given, layout }: Shown): boolean {
    return this.#places.length > 0 ? given === this.#leftIn : Boolean(this.#findNoted(layout));
  }

  /** The place in what is on show again, or else the last one. Those that came after it are forgotten. */
  return(layout: DataGridLayout): ReadPlace | undefined {
    const isBack = (place: ReadPlace) => place.members.length > 0 && hasStill(layout, place);
    const found = this.#places.findLast(isBack);
    if (!found) return this.#places.at(-1) ?? this.#findNoted(layout);
    this.#places = this.#places.slice(0, this.#places.indexOf(found));
    return found;
  }

  #findNoted(layout: DataGridLayout): ReadPlace | undefined {
    const noted = this.#noted.get(this.#id);
    return noted && memberAt(layout, noted) === noted.member ? placeIn(layout, noted) : undefined;
  }

  /** In another order, all begins anew. */
  forget(): void {
    this.#places = this.#places.slice(-1);
  }
}

function memberAt({ rows }: DataGridLayout, { scrollTop }: Position): string | undefined {
  const row = rows.main[Math.floor(scrollTop / ROW_HEIGHT)];
  return row?.hostcode ?? row?.member;
}
