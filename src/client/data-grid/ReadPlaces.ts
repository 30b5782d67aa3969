import type { Position } from "../../shared/grid-cells/CellScroller.ts";
import type { GridRow } from "./gridData.ts";
import type { DataGridLayout } from "./layout.ts";
import { isOfFirstLevel } from "./rows/listRows.ts";
import { ROW_HEIGHT } from "./sizes.ts";

type Rows = readonly GridRow[];

/** Where a list was left: so far below this member, the last one that begins above what is in view. */
export interface ReadPlace {
  readonly member: string | undefined;
  /** Its place among the members. In another order, all begins anew. */
  readonly index: number;
  readonly belowPx: number;
  readonly scrollLeft: number;
  /** Its user has gone on from where the list began. Tomorrow that may be elsewhere. */
  readonly hasGoneOn: boolean;
}

type FoundPlace = Position & Pick<ReadPlace, "hasGoneOn">;

/**
 * Where a grid goes on when it shows a list again: after those below one of its members, or after a chart of
 * the same. What the browser's history keeps of it counts also for the next opening of the dashboard.
 */
export class ReadPlaces {
  /** By the grid's id and the first member of each list. */
  readonly #places: Map<string, ReadPlace>;
  readonly #id: number;
  readonly #members = new WeakMap<Rows, readonly number[]>();
  /** Where the list on show has begun; undefined where its user had gone on before. */
  begun: Position | undefined;

  constructor(places: Map<string, ReadPlace> = new Map(), id = 0) {
    this.#places = places;
    this.#id = id;
  }

  keep(layout: DataGridLayout, position: Position): void {
    // Nobody has gone on from where it was found.
    if (isSame(this.find(layout), position)) return;
    const { main } = layout.rows;
    const { scrollLeft, scrollTop } = position;
    const members = this.#listMembers(main);
    const index = members.findLastIndex((row) => row * ROW_HEIGHT <= scrollTop);
    const row = members[index];
    if (row === undefined) this.#places.delete(this.#keyOf(layout));
    else {
      const place = { member: codeOf(main[row]), index, belowPx: scrollTop - row * ROW_HEIGHT };
      const hasGoneOn = !isSame(this.begun, position);
      this.#places.set(this.#keyOf(layout), { ...place, scrollLeft, hasGoneOn });
    }
  }

  /** Rows that stood open below members may be closed by now, or the other way round. */
  find(layout: DataGridLayout): FoundPlace | undefined {
    const { main } = layout.rows;
    const place = this.#places.get(this.#keyOf(layout));
    if (!place) return undefined;
    const { belowPx, hasGoneOn, index, member, scrollLeft } = place;
    const members = this.#listMembers(main);
    const [row = -1, next = Number.POSITIVE_INFINITY] = [members[index], members[index + 1]];
    if (codeOf(main[row]) !== member) return undefined;
    const scrollTop = Math.min(row * ROW_HEIGHT + belowPx, next * ROW_HEIGHT);
    return { scrollLeft, scrollTop, hasGoneOn };
  }

  forget(): void {
    for (const key of this.#lists) this.#places.delete(key);
  }

  /** What was opened from this list is to begin anew: it may be below another member the next time. */
  forgetBelow(layout: DataGridLayout): void {
    const lists = this.#lists;
    const place = lists.indexOf(this.#keyOf(layout));
    if (place < 0) return;
    for (const key of lists.slice(place + 1)) this.#places.delete(key);
  }

  /** Those of the grid, in the order in which they were opened. */
  get #lists(): readonly string[] {
    return [...this.#places.keys()].filter((key) => key.startsWith(`${this.#id} `));
  }

  /** In a swapped grid, the columns are members. */
  #keyOf({ main, rowHeaders, rows }: DataGridLayout): string {
    return `${this.#id} ${rowHeaders ? main.columns[0]?.dataIndex : codeOf(rows.main[0])}`;
  }

  #listMembers(rows: Rows): readonly number[] {
    // There may be 50,000, and each time that the grid comes to rest they are asked for.
    const members =
      this.#members.get(rows) ?? rows.flatMap((row, index) => (isOfFirstLevel(row) ? [index] : []));
    this.#members.set(rows, members);
    return members;
  }
}

function isSame(one: Position | undefined, other: Position): boolean {
  return one?.scrollLeft === other.scrollLeft && one.scrollTop === other.scrollTop;
}

function codeOf(row: GridRow | undefined): string | undefined {
  return row?.hostcode ?? row?.rowId ?? row?.member;
}
