import { type JsonObject, toObject, withoutNulls } from "../../../shared/core/json.ts";
import type { HandlerRequest } from "../../widget/WidgetRequestQueue.ts";
import { describeRequest } from "../GridHost.ts";
import type { GridWidget } from "../GridWidget.ts";
import { readSoleSort, type Sort, writeSort } from "../state/sort.ts";
import type { Wish } from "../state/Wishes.ts";
import type { RowBlock } from "./ServerRowStore.ts";

/** Without a size from the server. */
const PAGE_SIZE = 100;

const ACTION = "updateWidgetContext";

/** Which rows of the first level a grid asks for, and where they belong. */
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

  /** The rows that the grid holds already: a page, or one block of all. */
  get held(): RowBlock {
    const { gridData, gridView } = this.#grid.state;
    const { records: rows, pageData } = gridData;
    if (!gridView.infiniteGridScrolling || !pageData) return { first: 0, rows, count: rows.length };
    const first = (pageData.currentPage - 1) * this.blockSize;
    return { first, rows, count: Math.max(pageData.totalRecords ?? 0, first + rows.length) };
  }

  /** Has the server put the rows in order, from the first page on unless column and direction stay. */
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

  /** A block that somebody has scrolled to. Only one that has never come is urgent. */
  findBlock(isUrgent: boolean): Wish | undefined {
    const { entering, rows } = this.#grid;
    let first = rows.findMissing(isUrgent);
    if (first === undefined) return undefined;
    return {
      isQuiet: true,
      describe: () => {
        // Another grid may have come meanwhile.
        first = rows.findMissing();
        return first === undefined ? undefined : this.#describeBlock(this.#pageOf(first));
      },
      take: ({ swapGrid, ...others }) => {
        if (first === undefined) return;
        const { records, paging } = this.#complete(swapGrid, this.#pageOf(first));
        // What else comes with them would have the columns jump.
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

  /** All that there is to see, in the order that is known here. It may begin with the first page again. */
  describeAll(): HandlerRequest {
    const sort = readSoleSort(this.#grid.state.gridData.sortInfo);
    if (!sort) return this.describePage();
    const { isUserSet: _, ...order } = describeSort(sort);
    return { action: ACTION, widgetId: this.#grid.host.widgetId, sort: [order] };
  }

  /** The same for somebody who stays on a later page, and needs no more than its figures. */
  describeFigures(): HandlerRequest {
    const { hasPages, state } = this.#grid;
    const isLater = hasPages && state.gridData.pageData?.currentPage !== 1;
    return isLater ? this.describePage() : this.describeAll();
  }

  /** The rows on show, in whatever order the server has them. */
  describePage(): HandlerRequest {
    const { host, state } = this.#grid;
    const { currentPage = 1 } = state.gridData.pageData ?? {};
    return { action: ACTION, widgetId: host.widgetId, NewGridPage: currentPage };
  }

  /** The server may have done its work without sending rows. */
  #takeOrder({ swapGrid, ...others }: JsonObject, sort: Sort, page: number): void {
    const { state } = this.#grid;
    const { gridData, gridView } = state;
    // Blocks that stand below each other have to be in one order.
    const isInBlocks = gridView.infiniteGridScrolling && gridData.pageData !== undefined;
    state.take({
      sortInfo: writeSort(sort, gridData.sortInfo),
      ...(isInBlocks && { records: [], paging: { ...gridData.pageData, currentPage: page } }),
      ...this.#complete(swapGrid, page),
    });
    this.#grid.showHeld();
    // Another order is read from its start.
    this.#grid.wantedIndex ??= 0;
    this.#handOn(others);
  }

  /** Rows belong to the page that was asked for, unless the answer tells another one. */
  #complete(swapGrid: unknown, currentPage: number): JsonObject {
    const given = withoutNulls(toObject(swapGrid));
    const { pageData } = this.#grid.state.gridData;
    return given.records && pageData ? { paging: { ...pageData, currentPage }, ...given } : given;
  }

  /** The page applies the rest. */
  #handOn(others: JsonObject): void {
    if (Object.keys(others).length === 0) return;
    this.#grid.host.invokeApi("handleWidgetResponse", others, null, {});
  }
}

function describeSort({ colId, direction, isHostCode, isUserSet }: Sort) {
  return { property: colId, direction: direction.toUpperCase(), isHostCode, isUserSet };
}
