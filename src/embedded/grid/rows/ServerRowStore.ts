import { getFiguresVersion } from "../../../shared/core/days.ts";
import type { JsonObject } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { PendingChanges } from "../state/PendingChanges.ts";
import type { ServerRow } from "../state/serverGrid.ts";
import { changeRows, rowKeyOf } from "./changeRows.ts";
import { GridLine } from "./GridLine.ts";
import { NextRowsSearch } from "./NextRowsSearch.ts";

/**
 * Consecutive rows of the first level. `first` is the index of the first one, and `totalCount` the number of
 * all first-level rows at the server.
 */
export interface RowBlock {
  readonly first: number;
  readonly rows: readonly ServerRow[];
  readonly totalCount: number;
}

/**
 * Missing rows are only loaded if they are still visible after this time, and not if the user only scrolls
 * past them.
 */
const LOAD_DELAY_MS = 100;
/**
 * The number of blocks below the visible rows that are loaded while the user enters figures. A search may need
 * several requests, and even more when the user has reached the last known row.
 */
const SEARCHED_BLOCKS = 2;

/**
 * The rows of a grid as one list, in which the rows below an expanded one follow it. Endless grids load the
 * rows of the first level in blocks when these become visible.
 */
export class ServerRowStore {
  readonly #pendingChanges: PendingChanges;
  readonly #onLoaded: (lines: readonly GridLine[]) => void;
  #topLevel: readonly GridLine[] = [];
  #blockSize = Number.POSITIVE_INFINITY;
  /**
   * The result of `getFiguresVersion` when the rows were loaded. If it has changed, they are from an earlier
   * day.
   */
  #figuresVersion = getFiguresVersion();
  #timer: ReturnType<typeof setTimeout> | undefined;
  /**
   * Whether the rows keep their order, although the server may have moved or removed some. True while the
   * user is entering figures.
   */
  isOrderFrozen = false;
  #nextRowsSearch: NextRowsSearch | undefined;
  /**
   * The blocks that have failed to load, by the index of their first row. They are only requested again when
   * the user retries.
   */
  failedBlocks: ReadonlySet<number> = new Set();
  lines: readonly GridLine[] = [];
  /** The indexes of the visible lines in `lines`. `end` is the index after the last one. */
  visibleRange = { first: 0, end: 0 };

  /** `onLoaded` is called with the lines whose rows have just loaded. */
  constructor(pendingChanges: PendingChanges, onLoaded: (lines: readonly GridLine[]) => void) {
    this.#pendingChanges = pendingChanges;
    this.#onLoaded = onLoaded;
    observeFields(this);
  }

  /**
   * Replaces all rows. Rows outside of the block are loaded when they become visible. If the sort order has
   * not changed (`isInOrder`), the previous rows stay visible until then.
   */
  replaceRows(
    { first, rows, totalCount }: RowBlock,
    { blockSize = Number.POSITIVE_INFINITY, isInOrder = false } = {},
  ): void {
    this.#figuresVersion = getFiguresVersion();
    this.isOrderFrozen = false;
    this.#nextRowsSearch = undefined;
    const before = this.#topLevel;
    const isSame = isInOrder && totalCount === before.length;
    const open = new Map(before.flatMap((line) => (line.children ? [[line.key, line]] : [])));
    this.#blockSize = blockSize;
    this.failedBlocks = new Set();
    this.#topLevel = Array.from({ length: totalCount }, (_, index) => {
      const row = rows[index - first];
      const old = row ? undefined : before[index];
      if (old && isSame) {
        old.isOutdated = true;
        return old;
      }
      const line = this.#makeLine(index, row);
      const known = open.get(line.key);
      if (known) line.copyMissingChildrenFrom(known);
      return line;
    });
    this.rebuildLines();
    this.#onLoaded(this.#topLevel.slice(first, first + rows.length));
  }

  /** Updates the known rows without moving them. New members are not shown until `replaceRows` is called. */
  updateRowsKeepingOrder({ first, rows }: Pick<RowBlock, "first" | "rows">): void {
    this.isOrderFrozen = true;
    const newRows = new Map(rows.map((row) => [rowKeyOf(row), row]));
    for (const line of this.#topLevel) line.updateKeepingChildOrder(newRows.get(line.key));
    // The answer may lack rows that the server has moved to other blocks. Don't request these again and again.
    for (const line of this.#topLevel.slice(first, first + this.#blockSize))
      line.isOutdated = false;
    this.rebuildLines();
    this.#onLoaded(this.#topLevel.filter(({ key }) => newRows.has(key)));
  }

  /** Whether any visible row has failed to load. */
  get hasFailedRows(): boolean {
    const { failedBlocks, lines, visibleRange } = this;
    const isFailed = ({ row, index }: GridLine) =>
      !row && failedBlocks.has(this.#blockStartOf(index));
    return (
      failedBlocks.size > 0 && lines.slice(visibleRange.first, visibleRange.end).some(isFailed)
    );
  }

  /** Whether the rows are from an earlier day, so that newly loaded rows don't match them. */
  get isFromEarlierDay(): boolean {
    return this.#figuresVersion !== getFiguresVersion();
  }

  /** Call when the user has scrolled. Loads missing rows if they are still visible after a short delay. */
  setVisibleRange(first: number, end: number): void {
    this.visibleRange = { first, end };
    if (this.#blockSize === Number.POSITIVE_INFINITY) return;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(this.#pendingChanges.sendAll, LOAD_DELAY_MS);
  }

  retryFailedBlocks(): void {
    this.failedBlocks = new Set();
    void this.#pendingChanges.sendAll();
  }

  /**
   * Marks all rows of an endless grid as outdated, so that they are loaded again when they become visible.
   * Other grids don't need this, because each answer contains all their rows.
   */
  markOutdated(): void {
    this.#figuresVersion = getFiguresVersion();
    if (this.#blockSize === Number.POSITIVE_INFINITY) return;
    for (const line of this.#topLevel) line.isOutdated = true;
    this.rebuildLines();
  }

  cancelLoading(): void {
    clearTimeout(this.#timer);
  }

  /** Changes these fields in all rows with one of the keys. The rows can be on any level. */
  updateRows(keys: ReadonlySet<string>, fields: JsonObject): void {
    for (const line of this.#topLevel) {
      const { row, key, children } = line;
      if (!row || !(children || keys.has(key))) continue;
      const [changed] = changeRows([row], keys, fields);
      if (this.isOrderFrozen) line.updateKeepingChildOrder(changed);
      else line.row = changed;
    }
    this.rebuildLines();
  }

  /** Updates `lines`. Call when lines were added, removed, expanded or collapsed. */
  rebuildLines(): void {
    const lines: GridLine[] = [];
    const add = (line: GridLine) => {
      lines.push(line);
      if (line.isExpanded) line.children?.forEach(add);
    };
    this.#topLevel.forEach(add);
    this.lines = lines;
  }

  /**
   * Adds the rows that were requested from the index `requestedFirst` on. Without `block`, the request has
   * failed.
   */
  addBlock(requestedFirst: number, block: RowBlock | undefined): void {
    const { first, rows, totalCount } = block ?? {
      first: 0,
      rows: [],
      totalCount: this.#topLevel.length,
    };
    const end = requestedFirst + this.#blockSize;
    const before = this.#topLevel;
    this.#topLevel = Array.from({ length: totalCount }, (_, index) => {
      const line = before[index] ?? this.#makeLine(index);
      const row = rows[index - first];
      if (row) return this.#updateLine(line, row);
      return mustLoad(line) && index >= requestedFirst && index < end
        ? this.#makeLine(index)
        : line;
    });
    // If the answer lacks some of the rows, the block counts as failed. Otherwise, it would be requested
    // again and again.
    const isComplete = this.#topLevel.slice(requestedFirst, end).every(({ row }) => row);
    if (!isComplete) this.failedBlocks = new Set([...this.failedBlocks, requestedFirst]);
    this.rebuildLines();
    this.#onLoaded(this.#topLevel.slice(first, first + rows.length));
  }

  /**
   * Returns the search for the next missing rows, if any are needed. While the order is frozen, use this
   * instead of `addBlock`, because the server may have the rows at other indexes.
   */
  searchNextRows(): NextRowsSearch | undefined {
    const blockStart = this.findNextBlockStart(true, SEARCHED_BLOCKS * this.#blockSize);
    if (blockStart === undefined) return undefined;
    const index = this.#topLevel.findIndex((line) => line.index >= blockStart && !line.row);
    if (this.#nextRowsSearch?.index !== index) this.#startSearch(index);
    return this.#nextRowsSearch;
  }

  #startSearch(index: number, page = 1 + Math.floor(index / this.#blockSize)): void {
    const pageCount = Math.ceil(this.#topLevel.length / this.#blockSize);
    const lastKnownKey = this.#topLevel[index - 1]?.key;
    this.#nextRowsSearch = new NextRowsSearch(index, page, pageCount, lastKnownKey);
  }

  /** Adds the page that a search has requested. Without rows, the request has failed. */
  addSearchedPage(search: NextRowsSearch, rows: readonly ServerRow[]): void {
    // All rows have been replaced since the request, for example because of other filters.
    if (search !== this.#nextRowsSearch) return;
    const knownKeys = new Set(this.#topLevel.map(({ key }) => key));
    const nextRows = rows.length > 0 ? search.addPage(rows, knownKeys) : [];
    if (nextRows?.length === 0) this.#endSearch(search);
    else if (nextRows) this.#addNextRows(nextRows, search);
  }

  /** Call when a search has failed. It is then unknown which members belong to the rows below. */
  #endSearch({ index }: NextRowsSearch): void {
    this.#nextRowsSearch = undefined;
    const missing = this.#topLevel.filter((line) => !line.row && line.index >= index);
    this.failedBlocks = new Set(missing.map((line) => this.#blockStartOf(line.index)));
    this.rebuildLines();
  }

  #addNextRows(rows: readonly ServerRow[], { index, page }: NextRowsSearch): void {
    const added: GridLine[] = [];
    this.#topLevel = this.#topLevel.map((line) => {
      const row = line.row || line.index < index ? undefined : rows[added.length];
      if (!row) return line;
      const newLine = this.#makeLine(line.index, row);
      added.push(newLine);
      return newLine;
    });
    this.isOrderFrozen = true;
    // The last one of these rows is probably at the end of the following page, and the next ones after it.
    this.#startSearch(index + added.length, page + 2);
    this.rebuildLines();
    this.#onLoaded(added);
  }

  /**
   * Returns the index of the first row of the next block to load. Looks for missing rows first, and then for
   * outdated ones, unless `skipsOutdated` is true. Includes `rowsAhead` rows below the visible ones. By
   * default, this is one screen, for users who move down with the keyboard.
   */
  findNextBlockStart(skipsOutdated = false, rowsAhead?: number): number | undefined {
    const { first, end } = this.visibleRange;
    const linesNearby = this.lines
      .slice(first, end + (rowsAhead ?? end - first))
      .map(({ topLevelLine }) => topLevelLine);
    const missing = linesNearby.filter(
      (line) => mustLoad(line) && !this.failedBlocks.has(this.#blockStartOf(line.index)),
    );
    const next = missing.find(({ row }) => !row) ?? (skipsOutdated ? undefined : missing[0]);
    return next && this.#blockStartOf(next.index);
  }

  /**
   * Updates a line. If the row belongs to another member, creates a new line instead. Otherwise, an action
   * that the user has just started could affect the wrong member.
   */
  #updateLine(line: GridLine, row: ServerRow): GridLine {
    if (line.row && line.key !== rowKeyOf(row)) return this.#makeLine(line.index, row);
    line.row = row;
    line.isOutdated = false;
    return line;
  }

  #makeLine(index: number, row?: ServerRow): GridLine {
    return new GridLine(index, row, undefined, this.#pendingChanges);
  }

  #blockStartOf(index: number): number {
    return Math.floor(index / this.#blockSize) * this.#blockSize;
  }
}

function mustLoad({ row, isOutdated }: GridLine): boolean {
  return !row || isOutdated;
}
