import { type JsonObject, toObject, withoutNulls } from "../../../shared/core/json.ts";
import type { HandlerRequest } from "../../widget/WidgetRequestQueue.ts";
import { buildWidgetRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import type { PendingChange } from "../state/PendingChanges.ts";
import { readRows } from "../state/readRows.ts";
import { readSingleSort, type Sort, toSortInfo } from "../state/sort.ts";
import type { NextRowsSearch } from "./NextRowsSearch.ts";
import type { RowBlock } from "./ServerRowStore.ts";

const DEFAULT_PAGE_SIZE = 100;

const UPDATE_ACTION = "updateWidgetContext";

/** Loads the first-level rows of a grid: a page, a block of an endless grid, or all rows in another order. */
export class RowLoader {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  get blockSize(): number {
    const { viewFlags, gridData } = this.#grid.state;
    return viewFlags.infiniteGridScrolling
      ? gridData.pageData?.pageSize || DEFAULT_PAGE_SIZE
      : Number.POSITIVE_INFINITY;
  }

  /** The rows from the last answer: the current page or, in an endless grid, one block of rows. */
  get loadedRows(): RowBlock {
    const { gridData, viewFlags } = this.#grid.state;
    const { records: rows, pageData } = gridData;
    if (!viewFlags.infiniteGridScrolling || !pageData)
      return { first: 0, rows, totalCount: rows.length };
    const first = (pageData.currentPage - 1) * this.blockSize;
    return { first, rows, totalCount: Math.max(pageData.totalRecords ?? 0, first + rows.length) };
  }

  /**
   * Makes the server sort the rows, and shows the first page. If only `isHostCode` changes, the current page
   * stays.
   */
  sort(sort: Sort): Promise<boolean> {
    const { sort: currentSort, state, pendingChanges } = this.#grid;
    const isSame = currentSort?.colId === sort.colId && currentSort.direction === sort.direction;
    const currentPage =
      pendingChanges.findLatest("page") ?? state.gridData.pageData?.currentPage ?? 1;
    const page = isSame ? currentPage : 1;
    return pendingChanges.add({
      sort,
      ...(page !== currentPage && { page }),
      buildRequest: () =>
        buildWidgetRequest(this.#grid.host, UPDATE_ACTION, {
          newGridPage: page,
          sort: [toSortFields(sort)],
        }),
      applyAnswer: (answer) => this.#applySortAnswer(answer, sort, page),
    });
  }

  loadPage(page: number): Promise<boolean> {
    const { widgetId } = this.#grid.host;
    return this.#grid.pendingChanges.add({
      page,
      buildRequest: () => ({ action: UPDATE_ACTION, widgetId, NewGridPage: page }),
      applyAnswer: ({ swapGrid, ...others }) => {
        this.#grid.state.updateRecord(this.#addPageNumber(swapGrid, page));
        this.#grid.showLoadedRows();
        this.#passToHostPage(others);
      },
    });
  }

  /**
   * Returns a request that loads visible rows, if any are missing or outdated. With `skipsOutdated`, outdated
   * rows don't count.
   */
  createBlockRequest(skipsOutdated: boolean): PendingChange | undefined {
    const { figureEntry, rows } = this.#grid;
    const findSearch = () => (figureEntry.mustKeepRowOrder ? rows.searchNextRows() : undefined);
    const search = findSearch();
    if (search) return this.#createSearchRequest(search);
    let first = rows.findNextBlockStart(skipsOutdated);
    if (first === undefined) return undefined;
    return {
      isQuiet: true,
      buildRequest: () => {
        // Find the block again, because the user may have scrolled further, or an answer may have replaced
        // the rows. If a search is needed now, it has its own request.
        first = findSearch() ? undefined : rows.findNextBlockStart();
        return first === undefined ? undefined : this.#buildBlockRequest(this.#pageNumberOf(first));
      },
      applyAnswer: ({ swapGrid, ...others }) => {
        if (first === undefined) return;
        const { records, paging } = this.#addPageNumber(swapGrid, this.#pageNumberOf(first));
        // Use only the rows of the answer. If it changed the columns, too, they would jump during scrolling.
        if (records) this.#grid.state.updateRecord({ records, paging });
        this.#addBlock(first, records ? this.loadedRows : undefined);
        this.#passToHostPage(others);
        this.#grid.reloader.reloadIfNewDay();
      },
      handleFailure: () => first !== undefined && this.#addBlock(first, undefined),
    };
  }

  /** Adds the rows that were requested from the index `first` on. Without `block`, the request has failed. */
  #addBlock(first: number, block: RowBlock | undefined): void {
    const { figureEntry, rows } = this.#grid;
    if (figureEntry.mustKeepRowOrder)
      rows.updateRowsKeepingOrder({ first, rows: block?.rows ?? [] });
    else rows.addBlock(first, block);
  }

  /** Creates a request for missing rows while the user enters figures. */
  #createSearchRequest(search: NextRowsSearch): PendingChange {
    const { rows } = this.#grid;
    return {
      isQuiet: true,
      buildRequest: () => this.#buildBlockRequest(search.page),
      // Answers to figures don't make this answer outdated, because it only adds rows without new figures.
      readValidFields: ({ swapGrid }) => ({ swapGrid }),
      applyAnswer: ({ swapGrid, ...others }) => {
        rows.addSearchedPage(search, readRows(toObject(swapGrid).records));
        this.#passToHostPage(others);
      },
      handleFailure: () => rows.addSearchedPage(search, []),
    };
  }

  #pageNumberOf(first: number): number {
    return Math.floor(first / this.blockSize) + 1;
  }

  #buildBlockRequest(newGridPage: number): HandlerRequest {
    const { host, state } = this.#grid;
    const sort = readSingleSort(state.gridData.sortInfo);
    const order = sort && { sort: [toSortFields(sort)] };
    return buildWidgetRequest(host, UPDATE_ACTION, { newGridPage, ...order });
  }

  /**
   * Builds a request for the whole grid, sorted as it is now. Some servers then send the first page instead
   * of the current one.
   */
  buildWholeGridRequest(): HandlerRequest {
    const sort = readSingleSort(this.#grid.state.gridData.sortInfo);
    if (!sort) return this.buildPageRequest();
    const { isUserSet: _, ...order } = toSortFields(sort);
    return { action: UPDATE_ACTION, widgetId: this.#grid.host.widgetId, sort: [order] };
  }

  /**
   * Builds a request that loads the grid again. On later pages, it loads only the rows, because the answer to
   * `buildWholeGridRequest` may contain the first page.
   */
  buildReloadRequest(): HandlerRequest {
    const { hasPages, state } = this.#grid;
    const isLater = hasPages && state.gridData.pageData?.currentPage !== 1;
    return isLater ? this.buildPageRequest() : this.buildWholeGridRequest();
  }

  /** Builds a request for the rows of the current page. The server decides how they are sorted. */
  buildPageRequest(): HandlerRequest {
    const { host, state } = this.#grid;
    const { currentPage = 1 } = state.gridData.pageData ?? {};
    return { action: UPDATE_ACTION, widgetId: host.widgetId, NewGridPage: currentPage };
  }

  /**
   * Applies the answer to a request that sorts the rows. Even if the answer contains no rows, the server has
   * sorted them.
   */
  #applySortAnswer({ swapGrid, ...others }: JsonObject, sort: Sort, page: number): void {
    const { state } = this.#grid;
    const { gridData, viewFlags } = state;
    // An endless grid must not mix blocks with different sort orders. So remove all its rows if the answer
    // contains no new ones.
    const isInBlocks = viewFlags.infiniteGridScrolling && gridData.pageData !== undefined;
    state.updateRecord({
      sortInfo: toSortInfo(sort, gridData.sortInfo),
      ...(isInBlocks && { records: [], paging: { ...gridData.pageData, currentPage: page } }),
      ...this.#addPageNumber(swapGrid, page),
    });
    this.#grid.showLoadedRows();
    this.#grid.scrollTargetIndex ??= 0;
    this.#passToHostPage(others);
  }

  /**
   * Returns the grid's fields in an answer. If it contains rows but no page number, adds the requested one.
   */
  #addPageNumber(swapGrid: unknown, currentPage: number): JsonObject {
    const gridFields = withoutNulls(toObject(swapGrid));
    const { pageData } = this.#grid.state.gridData;
    return gridFields.records && pageData
      ? { paging: { ...pageData, currentPage }, ...gridFields }
      : gridFields;
  }

  /** Makes the host page apply the fields of an answer that are not about the grid. */
  #passToHostPage(others: JsonObject): void {
    if (Object.keys(others).length === 0) return;
    this.#grid.host.invokeApi("handleWidgetResponse", others, null, {});
  }
}

function toSortFields({ colId, direction, isHostCode, isUserSet }: Sort) {
  return { property: colId, direction: direction.toUpperCase(), isHostCode, isUserSet };
}
