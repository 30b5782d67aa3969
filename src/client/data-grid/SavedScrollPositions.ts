import type { ScrollPosition } from "../../shared/grid-cells/CellScroller.ts";
import type { GridRow } from "./gridData.ts";
import type { DataGridLayout } from "./layout.ts";
import { isFirstLevelMember } from "./rows/listRows.ts";
import { ROW_HEIGHT } from "./sizes.ts";

type Rows = readonly GridRow[];

/**
 * Where the user left a list. The position is relative to the topmost visible member, because rows above it
 * may be expanded or collapsed until the user returns.
 */
export interface SavedScrollPosition {
  readonly member: string | undefined;
  /**
   * The index of `member` in the list. If another member is there when the user returns, the list starts at
   * the top.
   */
  readonly index: number;
  readonly belowPx: number;
  readonly scrollLeft: number;
  /**
   * Whether the user has scrolled the list. If not, the grid starts at the focused member when the user
   * returns.
   */
  readonly hasGoneOn: boolean;
}

type RestoredPosition = ScrollPosition & Pick<SavedScrollPosition, "hasGoneOn">;

/**
 * The scroll positions at which the user left the lists of a grid, for example to drill into a member. When
 * the grid shows a list again, it scrolls there. The browser's history stores the positions, so they are also
 * restored after a reload.
 */
export class SavedScrollPositions {
  /** By the grid's id and the first member of the list that it showed, such as "7 S-01". */
  readonly #positions: Map<string, SavedScrollPosition>;
  readonly #gridId: number;
  readonly #memberIndexes = new WeakMap<Rows, readonly number[]>();
  /**
   * Where the grid opened the current list, to find out whether the user has scrolled it. Undefined if the
   * user had already scrolled it before.
   */
  startPosition: ScrollPosition | undefined;

  constructor(positions: Map<string, SavedScrollPosition> = new Map(), gridId = 0) {
    this.#positions = positions;
    this.#gridId = gridId;
  }

  save(layout: DataGridLayout, position: ScrollPosition): void {
    if (isSame(this.find(layout), position)) return;
    const { main } = layout.rows;
    const { scrollLeft, scrollTop } = position;
    const members = this.#listMemberIndexes(main);
    const index = members.findLastIndex((row) => row * ROW_HEIGHT <= scrollTop);
    const row = members[index];
    if (row === undefined) this.#positions.delete(this.#getListKey(layout));
    else {
      const place = { member: getRowCode(main[row]), index, belowPx: scrollTop - row * ROW_HEIGHT };
      const hasGoneOn = !isSame(this.startPosition, position);
      this.#positions.set(this.#getListKey(layout), { ...place, scrollLeft, hasGoneOn });
    }
  }

  /**
   * Returns where the user left the list that this layout shows. Considers rows that were expanded or
   * collapsed since.
   */
  find(layout: DataGridLayout): RestoredPosition | undefined {
    const { main } = layout.rows;
    const place = this.#positions.get(this.#getListKey(layout));
    if (!place) return undefined;
    const { belowPx, hasGoneOn, index, member, scrollLeft } = place;
    const members = this.#listMemberIndexes(main);
    const [row = -1, next = Number.POSITIVE_INFINITY] = [members[index], members[index + 1]];
    if (getRowCode(main[row]) !== member) return undefined;
    const scrollTop = Math.min(row * ROW_HEIGHT + belowPx, next * ROW_HEIGHT);
    return { scrollLeft, scrollTop, hasGoneOn };
  }

  clear(): void {
    for (const key of this.#listKeys) this.#positions.delete(key);
  }

  /**
   * Forgets the scroll positions in lists that were opened from this one. If the user opens the list of
   * another member there, it must start at the top.
   */
  clearListsOpenedAfter(layout: DataGridLayout): void {
    const lists = this.#listKeys;
    const place = lists.indexOf(this.#getListKey(layout));
    if (place < 0) return;
    for (const key of lists.slice(place + 1)) this.#positions.delete(key);
  }

  /** The keys of this grid's lists, in the order in which they were opened. */
  get #listKeys(): readonly string[] {
    return [...this.#positions.keys()].filter((key) => key.startsWith(`${this.#gridId} `));
  }

  /** The first member identifies the list. It is either the first column or the first row. */
  #getListKey({ main, rowHeaders, rows }: DataGridLayout): string {
    return `${this.#gridId} ${rowHeaders ? main.columns[0]?.dataIndex : getRowCode(rows.main[0])}`;
  }

  #listMemberIndexes(rows: Rows): readonly number[] {
    // Cached, because there may be 50,000 rows, and this is called each time the grid stops scrolling.
    const members =
      this.#memberIndexes.get(rows) ??
      rows.flatMap((row, index) => (isFirstLevelMember(row) ? [index] : []));
    this.#memberIndexes.set(rows, members);
    return members;
  }
}

function isSame(one: ScrollPosition | undefined, other: ScrollPosition): boolean {
  return one?.scrollLeft === other.scrollLeft && one.scrollTop === other.scrollTop;
}

function getRowCode(row: GridRow | undefined): string | undefined {
  return row?.hostcode ?? row?.rowId ?? row?.member;
}
