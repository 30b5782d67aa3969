import type { ServerRow } from "../state/serverGrid.ts";
import { rowKeyOf } from "./changeRows.ts";

/**
 * Finds the next rows of an endless grid while the user enters figures. If the server sorts the rows by these
 * figures, each new figure moves its member to another page. All other members keep their order. So the next
 * rows are those after the last known row, on whatever page that is now.
 */
export class NextRowsSearch {
  /** The index at which the grid will show the next rows. */
  readonly index: number;
  /** The page to load next. The first one is 1. */
  page: number;
  readonly #pageCount: number;
  /**
   * The key of the row before the next rows. Empty if that row is missing, because the user has scrolled past
   * it. Then all new rows count as the next ones.
   */
  #lastKnownKey: string;
  /** Whether the search has gone back far enough, so that the next rows can only be on later pages. */
  #hasReachedStart = false;
  /** The rows that were found so far, in their order. */
  #nextRows: readonly ServerRow[] = [];

  constructor(index: number, page: number, pageCount: number, lastKnownKey = "") {
    this.index = index;
    this.page = Math.min(page, pageCount);
    this.#pageCount = pageCount;
    this.#lastKnownKey = lastKnownKey;
  }

  /**
   * Adds the rows of `page`. Returns the next rows, or undefined if another page must be loaded first. The
   * list is empty if no page has new rows.
   *
   * The search goes back to the last known row. If no new rows follow on its page, the search goes forward to
   * the next new rows, and back by one page, because some of them may have moved there in the meantime.
   */
  addPage(
    rows: readonly ServerRow[],
    knownKeys: ReadonlySet<string>,
  ): readonly ServerRow[] | undefined {
    const keys = rows.map(rowKeyOf);
    const lastKnownIndex = keys.indexOf(this.#lastKnownKey);
    const newRows = rows.filter((_, at) => at > lastKnownIndex && !knownKeys.has(keys[at] ?? ""));
    const laterRows = this.#nextRows.filter((row) => !keys.includes(rowKeyOf(row)));
    this.#nextRows = [...newRows, ...laterRows];
    const hasNextRows = this.#nextRows.length > 0;
    // If the user has already entered the figure of the last known row, it may be on any page. The search
    // then goes back to the first page.
    const isStart = lastKnownIndex >= 0 || !this.#lastKnownKey || this.page === 1;
    const isComplete = isStart || (this.#hasReachedStart && newRows.length === 0);
    if (isComplete && hasNextRows) return this.#nextRows;
    this.#hasReachedStart ||= isStart;
    this.page += this.#hasReachedStart && !hasNextRows ? 1 : -1;
    return this.page > this.#pageCount ? this.#searchAllPages() : undefined;
  }

  /**
   * Call after the last page. The last known row may have moved behind the next rows, so the search starts
   * again without it. Returns an empty list if it has already done so.
   */
  #searchAllPages(): readonly ServerRow[] | undefined {
    if (!this.#lastKnownKey) return [];
    this.#lastKnownKey = "";
    this.page = 1;
    return undefined;
  }
}
