import type { GridWidget } from "../GridWidget.ts";

/** The pages of a grid. The first page is 0. */
export class GridPages {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  get #pageData() {
    return this.#grid.state.gridData.pageData;
  }

  get isPageLoading(): boolean {
    return this.#grid.pendingChanges.findLatest("page") !== undefined;
  }

  /** Returns the visible page. If another one is loading, returns that one. */
  getCurrentPage(): number {
    return (this.#grid.pendingChanges.findLatest("page") ?? this.#pageData?.currentPage ?? 1) - 1;
  }

  getPageCount(): number {
    return this.#pageData?.totalPages ?? 0;
  }

  /**
   * Returns the number of rows on a page. If the server doesn't send it, returns NaN, and the toolbar shows
   * no row numbers.
   */
  getPageSize(): number {
    return this.#pageData?.pageSize ?? Number.NaN;
  }

  getRowCount(): number {
    return this.#pageData?.totalRecords ?? Number.NaN;
  }

  /** Loads a page. Returns false if it doesn't exist, or is already visible. */
  goToPage(page: number): boolean {
    const exists = Number.isInteger(page) && page >= 0 && page < this.getPageCount();
    if (!exists || page === this.getCurrentPage()) return false;
    void this.#grid.rowLoader.loadPage(page + 1);
    return true;
  }
}
