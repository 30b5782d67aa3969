import { type JsonObject, toObject, withoutNulls } from "../../../shared/core/json.ts";
import type { HandlerRequest } from "../../widget/WidgetRequestQueue.ts";
import { describeRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import { readSoleSort, type Sort, writeSort } from "../state/sort.ts";
import type { Wish } from "../state/Wishes.ts";
import type { RowBlock } from "./ServerRowStore.ts";

/** Used if the server sends no page size. */
const PAGE_SIZE = 100;

const ACTION = "updateWidgetContext";

/** Requests rows of the first level, and puts them in their places. */
export class RowSource {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  get blockSize(): number {
    const { gridView, gridData } = this.#grid.state;
    return gridView.infiniteGridScrolling
      ? gridData.pageData?.pageSize || PAGE_SIZE
      : Number.POSITIVE_INFINITY;
  }

  /** The rows that are stored in the state: the whole page, or one block of an endless grid. */
  get held(): RowBlock {
    const { gridData, gridView } = this.#grid.state;
    const { records: rows, pageData } = gridData;
    if (!gridView.infiniteGridScrolling || !pageData) return { first: 0, rows, count: rows.length };
    const first = (pageData.currentPage - 1) * this.blockSize;
    return { first, rows, count: Math.max(pageData.totalRecords ?? 0, first + rows.length) };
  }

  /**
   * Makes the server sort the rows, and shows the first page. If the column and the direction are the same as
   * before, the current page stays.
   */
  sort(sort: Sort): Promise<boolean> {
    const { sort: present, state, wishes } = this.#grid;
    const isSame = present?.colId === sort.colId && present.direction === sort.direction;
    const before = wishes.find("page") ?? state.gridData.pageData?.currentPage ?? 1;
    const page = isSame ? before : 1;
    return wishes.add({
      sort,
      ...(page !== before && { page }),
      describe: () =>
        describeRequest(this.#grid.host, ACTION, { newGridPage: page, sort: [describeSort(sort)] }),
      take: (answer) => this.#takeOrder(answer, sort, page),
    });
  }

  turnTo(page: number): Promise<boolean> {
    const { widgetId } = this.#grid.host;
    return this.#grid.wishes.add({
      page,
      describe: () => ({ action: ACTION, widgetId, NewGridPage: page }),
      take: ({ swapGrid, ...others }) => {
        this.#grid.state.take(this.#complete(swapGrid, page));
        this.#grid.showHeld();
        this.#handOn(others);
      },
    });
  }

  /**
   * Returns a request for visible rows that are missing or outdated. With `isUrgent`, only for missing ones.
   */
  findBlock(isUrgent: boolean): Wish | undefined {
    const { entering, rows } = this.#grid;
    let first = rows.findMissing(isUrgent);
    if (first === undefined) return undefined;
    return {
      isQuiet: true,
      describe: () => {
        // Look again, because the user may have scrolled on, or the rows may have been replaced.
        first = rows.findMissing();
        return first === undefined ? undefined : this.#describeBlock(this.#pageOf(first));
      },
      take: ({ swapGrid, ...others }) => {
        if (first === undefined) return;
        const { records, paging } = this.#complete(swapGrid, this.#pageOf(first));
        // Use only the rows. With other fields of the answer, the columns would jump while the user scrolls.
        if (records) this.#grid.state.take({ records, paging });
        rows.take(first, records ? this.held : undefined, entering.isHolding);
        this.#handOn(others);
        this.#grid.followDay();
      },
      refuse: () => first !== undefined && rows.take(first, undefined),
    };
  }

  #pageOf(first: number): number {
    return Math.floor(first / this.blockSize) + 1;
  }

  #describeBlock(newGridPage: number): HandlerRequest {
    const { host, state } = this.#grid;
    const sort = readSoleSort(state.gridData.sortInfo);
    const order = sort && { sort: [describeSort(sort)] };
    return describeRequest(host, ACTION, { newGridPage, ...order });
  }

  /** Returns a request for the whole grid in its known order. The answer may start with the first page. */
  describeAll(): HandlerRequest {
    const sort = readSoleSort(this.#grid.state.gridData.sortInfo);
    if (!sort) return this.describePage();
    const { isUserSet: _, ...order } = describeSort(sort);
    return { action: ACTION, widgetId: this.#grid.host.widgetId, sort: [order] };
  }

  /** Like `describeAll`, but if the user is on a later page, requests only the rows of that page. */
  describeFigures(): HandlerRequest {
    const { hasPages, state } = this.#grid;
    const isLater = hasPages && state.gridData.pageData?.currentPage !== 1;
    return isLater ? this.describePage() : this.describeAll();
  }

  /** Returns a request for the rows of the current page, in the server's order. */
  describePage(): HandlerRequest {
    const { host, state } = this.#grid;
    const { currentPage = 1 } = state.gridData.pageData ?? {};
    return { action: ACTION, widgetId: host.widgetId, NewGridPage: currentPage };
  }

  /** Applies the answer to a sort. It may contain no rows, although the server has sorted them. */
  #takeOrder({ swapGrid, ...others }: JsonObject, sort: Sort, page: number): void {
    const { state } = this.#grid;
    const { gridData, gridView } = state;
    // An endless grid must not mix blocks of different orders, so remove all rows.
    const isInBlocks = gridView.infiniteGridScrolling && gridData.pageData !== undefined;
    state.take({
      sortInfo: writeSort(sort, gridData.sortInfo),
      ...(isInBlocks && { records: [], paging: { ...gridData.pageData, currentPage: page } }),
      ...this.#complete(swapGrid, page),
    });
    this.#grid.showHeld();
    // Scroll to the first row of the new order.
    this.#grid.wantedIndex ??= 0;
    this.#handOn(others);
  }

  /** Adds the page number of the request to the rows, unless the answer contains another one. */
  #complete(swapGrid: unknown, currentPage: number): JsonObject {
    const given = withoutNulls(toObject(swapGrid));
    const { pageData } = this.#grid.state.gridData;
    return given.records && pageData ? { paging: { ...pageData, currentPage }, ...given } : given;
  }

  /** Passes the other fields of an answer to the page, which applies them. */
  #handOn(others: JsonObject): void {
    if (Object.keys(others).length === 0) return;
    this.#grid.host.invokeApi("handleWidgetResponse", others, null, {});
  }
}

function describeSort({ colId, direction, isHostCode, isUserSet }: Sort) {
  return { property: colId, direction: direction.toUpperCase(), isHostCode, isUserSet };
}
