import { makeObservable, observable } from "mobx";
import { isObject } from "../../../shared/core/json.ts";
import type { GridWidget } from "../GridWidget.ts";

/** Leads from page to page. Its pages count from 0. */
export class GridPaginationProxy {
  readonly #grid: GridWidget;
  /** Another page is on its way. */
  isLoading = false;

  constructor(grid: GridWidget) {
    this.#grid = grid;
    makeObservable(this, { isLoading: observable });
  }

  get #pageData() {
    return this.#grid.state.gridData.pageData;
  }

  getCurrentPage(): number {
    return (this.#pageData?.currentPage ?? 1) - 1;
  }

  getTotalPages(): number {
    return this.#pageData?.totalPages ?? 0;
  }

  getPageSize(): number {
    return this.#pageData?.pageSize ?? 0;
  }

  getMasterRowCount(): number {
    return this.#pageData?.totalRecords ?? 0;
  }

  /** Tells whether there is another page of this number, which then comes. */
  goToPage(page: number): boolean {
    const exists = Number.isInteger(page) && page >= 0 && page < this.getTotalPages();
    if (!exists || page === this.getCurrentPage()) return false;
    void this.#load(page + 1);
    return true;
  }

  async #load(NewGridPage: number): Promise<void> {
    const { host, state, showHeld } = this.#grid;
    const { widgetId } = host;
    const request = { action: "updateWidgetContext", widgetId, NewGridPage };
    this.isLoading = true;
    const answer = await host.getDataHandlerData(request);
    this.isLoading = false;
    if (!isObject(answer?.swapGrid)) return;
    state.updateSwapGrid(answer.swapGrid);
    showHeld();
  }
}
