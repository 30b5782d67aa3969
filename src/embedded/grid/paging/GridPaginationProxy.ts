import type { GridWidget } from "../GridWidget.ts";

/** Leads from page to page. Its pages count from 0. */
export class GridPaginationProxy {
  readonly #grid: GridWidget;

  constructor(grid: GridWidget) {
    this.#grid = grid;
  }

  get #pageData() {
    return this.#grid.state.gridData.pageData;
  }

  /** Another page is on its way. */
  get isLoading(): boolean {
    return this.#grid.wishes.find("page") !== undefined;
  }

  /** The one that is on show, or is to be as soon as it comes. */
  getCurrentPage(): number {
    return (this.#grid.wishes.find("page") ?? this.#pageData?.currentPage ?? 1) - 1;
  }

  getTotalPages(): number {
    return this.#pageData?.totalPages ?? 0;
  }

  /** Not a number, as the next one, where the server doesn't tell it: the bar then says nothing of it. */
  getPageSize(): number {
    return this.#pageData?.pageSize ?? Number.NaN;
  }

  getMasterRowCount(): number {
    return this.#pageData?.totalRecords ?? Number.NaN;
  }

  /** Tells whether there is another page of this number, which then comes. */
  goToPage(page: number): boolean {
    const exists = Number.isInteger(page) && page >= 0 && page < this.getTotalPages();
    if (!exists || page === this.getCurrentPage()) return false;
    void this.#grid.source.turnTo(page + 1);
    return true;
  }
}
