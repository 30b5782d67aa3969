import type { ScrollPosition } from "../../shared/grid-cells/CellScroller.ts";
import type { GridRow } from "./gridData.ts";
import type { DataGridLayout } from "./layout.ts";
import { isFirstLevelMember } from "./rows/listRows.ts";
import { ROW_HEIGHT } from "./sizes.ts";

type Rows = readonly GridRow[];

/** Where the user left a list. The position is relative to the last member that starts above the view. */
export interface SavedScrollPosition {
  readonly member: string | undefined;
  /** The index of the member in the list. If another member is there later, the list starts at the top. */
  readonly index: number;
  readonly belowPx: number;
  readonly scrollLeft: number;
  /**
   * Whether the user has scrolled away from the start position. If not, the list next starts at the member
   * that the server focuses, which may be another one by then.
   */
  readonly hasGoneOn: boolean;
}

type FoundPlace = ScrollPosition & Pick<SavedScrollPosition, "hasGoneOn">;

/**
 * Remembers where the user left each list of a grid, for example before drilling into a member or opening the
 * chart. When the grid shows the list again, it continues there. The browser's history stores these
 * positions, so they also apply when the dashboard is opened again.
 */
export class SavedScrollPositions {
  /** The keys consist of the grid's id and the first member of each list. */
  readonly #positions: Map<string, SavedScrollPosition>;
  readonly #id: number;
  readonly #members = new WeakMap<Rows, readonly number[]>();
  /**
   * The start position of the current list. Undefined if the user had already scrolled away from it earlier.
   */
  startPosition: ScrollPosition | undefined;

  constructor(places: Map<string, SavedScrollPosition> = new Map(), id = 0) {
    this.#positions = places;
    this.#id = id;
  }

  save(layout: DataGridLayout, position: ScrollPosition): void {
    // The user hasn't scrolled since the position was restored.
    if (isSame(this.find(layout), position)) return;
    const { main } = layout.rows;
    const { scrollLeft, scrollTop } = position;
    const members = this.#listMembers(main);
    const index = members.findLastIndex((row) => row * ROW_HEIGHT <= scrollTop);
    const row = members[index];
    if (row === undefined) this.#positions.delete(this.#keyOf(layout));
    else {
      const place = { member: codeOf(main[row]), index, belowPx: scrollTop - row * ROW_HEIGHT };
      const hasGoneOn = !isSame(this.startPosition, position);
      this.#positions.set(this.#keyOf(layout), { ...place, scrollLeft, hasGoneOn });
    }
  }

  /** Returns the stored position. Rows between the members may have been expanded or collapsed since. */
  find(layout: DataGridLayout): FoundPlace | undefined {
    const { main } = layout.rows;
    const place = this.#positions.get(this.#keyOf(layout));
    if (!place) return undefined;
    const { belowPx, hasGoneOn, index, member, scrollLeft } = place;
    const members = this.#listMembers(main);
    const [row = -1, next = Number.POSITIVE_INFINITY] = [members[index], members[index + 1]];
    if (codeOf(main[row]) !== member) return undefined;
    const scrollTop = Math.min(row * ROW_HEIGHT + belowPx, next * ROW_HEIGHT);
    return { scrollLeft, scrollTop, hasGoneOn };
  }

  clear(): void {
    for (const key of this.#lists) this.#positions.delete(key);
  }

  /**
   * Forgets the lists that were opened from this one. The next time, they may belong to another member, and
   * must start at the top.
   */
  clearBelow(layout: DataGridLayout): void {
    const lists = this.#lists;
    const place = lists.indexOf(this.#keyOf(layout));
    if (place < 0) return;
    for (const key of lists.slice(place + 1)) this.#positions.delete(key);
  }

  /** The keys of this grid's lists, in the order in which they were opened. */
  get #lists(): readonly string[] {
    return [...this.#positions.keys()].filter((key) => key.startsWith(`${this.#id} `));
  }

  /** In a swapped grid, the columns are members. */
  #keyOf({ main, rowHeaders, rows }: DataGridLayout): string {
    return `${this.#id} ${rowHeaders ? main.columns[0]?.dataIndex : codeOf(rows.main[0])}`;
  }

  #listMembers(rows: Rows): readonly number[] {
    // Cached, because there may be 50,000 rows, and this is called each time the grid stops scrolling.
    const members =
      this.#members.get(rows) ??
      rows.flatMap((row, index) => (isFirstLevelMember(row) ? [index] : []));
    this.#members.set(rows, members);
    return members;
  }
}

function isSame(one: ScrollPosition | undefined, other: ScrollPosition): boolean {
  return one?.scrollLeft === other.scrollLeft && one.scrollTop === other.scrollTop;
}

function codeOf(row: GridRow | undefined): string | undefined {
  return row?.hostcode ?? row?.rowId ?? row?.member;
}
