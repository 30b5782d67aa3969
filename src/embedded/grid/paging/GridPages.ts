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

  get isLoading(): boolean {
    return this.#grid.pendingChanges.findLatest("page") !== undefined;
  }

  /** Returns the current page, or the one that is loading. */
  getCurrentPage(): number {
    return (this.#grid.pendingChanges.findLatest("page") ?? this.#pageData?.currentPage ?? 1) - 1;
  }

  getTotalPages(): number {
    return this.#pageData?.totalPages ?? 0;
  }

  /** Returns NaN if the server doesn't send the size. The toolbar then shows no row numbers. */
  getPageSize(): number {
    return this.#pageData?.pageSize ?? Number.NaN;
  }

  getRowCount(): number {
    return this.#pageData?.totalRecords ?? Number.NaN;
  }

  /** Returns false if the page doesn't exist, or is already the current one. */
  goToPage(page: number): boolean {
    const exists = Number.isInteger(page) && page >= 0 && page < this.getTotalPages();
    if (!exists || page === this.getCurrentPage()) return false;
    void this.#grid.rowLoader.loadPage(page + 1);
    return true;
  }
}
