import { type JsonObject, toList, toObject } from "../../../shared/core/json.ts";
import type { HandlerRequest, RequestOptions } from "../../widget/WidgetRequestQueue.ts";
import type { SortDirection } from "../columns/ColumnDef.ts";
import type { GridHost } from "../GridHost.ts";
import type { GridState } from "../state/GridState.ts";
import { isSwapped } from "../state/readGridState.ts";
import { readPaging, readSortInfo } from "../state/readHeaders.ts";
import type { GridRecord, PageData } from "../state/swapGrid.ts";
import type { GridLine } from "./GridLine.ts";
import type { RowBlock } from "./ServerRowStore.ts";

/** By which column the rows are put in order. */
export interface Sort {
  readonly colId: string;
  readonly direction: SortDirection;
  /** By the members' codes, not by what is shown. */
  readonly isHostCode: boolean;
  /** A user has chosen it, not the dashboard. */
  readonly isUserSet: boolean;
}

/** Without a size from the server. */
const PAGE_SIZE = 100;

/** For rows that are to be added to those on show. */
const BESIDE: RequestOptions = { isQuiet: true };

/** Asks the server for rows, and hands over what comes with them. */
export class RowSource {
  readonly #host: GridHost;
  readonly #state: GridState;

  constructor(host: GridHost, state: GridState) {
    this.#host = host;
    this.#state = state;
  }

  get blockSize(): number {
    const { gridView, gridData } = this.#state;
    return gridView.infiniteGridScrolling
      ? gridData.pageData?.pageSize || PAGE_SIZE
      : Number.POSITIVE_INFINITY;
  }

  /** The rows that the grid holds already: a page, or one block of all. */
  get held(): RowBlock {
    const { records, pageData } = this.#state.gridData;
    return this.#place(records, pageData);
  }

  /** A block that somebody scrolls to. */
  async loadBlock(first: number, sort: Sort | undefined): Promise<RowBlock | undefined> {
    const newGridPage = Math.floor(first / this.blockSize) + 1;
    // An order by several columns is one that only the server can tell.
    const isSimple = (this.#state.gridData.sortInfo?.sorts?.length ?? 0) < 2;
    const order = sort && isSimple ? { sort: [describeSort(sort)] } : {};
    return this.#askForRows({ newGridPage, ...order }, BESIDE);
  }

  /** Has the server put the rows in order. They begin with the first page, unless it is the same order. */
  async sort(sort: Sort): Promise<RowBlock | undefined> {
    const { sortInfo, pageData, initialPage } = this.#state.gridData;
    const { field, direction } = sortInfo ?? {};
    const isSame = field === sort.colId && direction?.toLowerCase() === sort.direction;
    const page = pageData?.currentPage ?? 1;
    const isCurrent = isSame && (!pageData || page === initialPage);
    const fields = { newGridPage: isCurrent ? page : 1, sort: [describeSort(sort)] };
    return this.#askForRows(fields, {}, this.held);
  }

  /** The rows below one, with the columns that they need. */
  async loadChildren({ row }: GridLine): Promise<JsonObject | undefined> {
    const { hostcode, path: pathToExpand } = row ?? {};
    const about = { hostcode, pathToExpand, requestExpansionRows: true };
    return this.#ask({ action: "expandrow", ...about }, BESIDE);
  }

  /** The server keeps which rows stand open. */
  trackExpansion(
    action: "expandrow" | "collapserow",
    hostcode: string | undefined,
    pathsToUpdateTrackingOn: readonly GridLine["pathList"][],
  ): void {
    void this.#ask({ action, hostcode, pathsToUpdateTrackingOn }, BESIDE);
  }

  #ask(request: HandlerRequest, options: RequestOptions): Promise<JsonObject | undefined> {
    const { widgetId, widgetRecord } = this.#host;
    const about = { widgetId, widgetType: widgetRecord.get("type") };
    return this.#host.getDataHandlerData({ ...request, ...about }, options);
  }

  /** The server may have done its work without sending rows. Then these stand for them. */
  async #askForRows(
    fields: JsonObject,
    options: RequestOptions,
    known?: RowBlock,
  ): Promise<RowBlock | undefined> {
    const answer = await this.#ask({ action: "updateWidgetContext", ...fields }, options);
    if (!answer) return undefined;
    const { swapGrid, ...others } = answer;
    const { records, sortInfo, paging } = toObject(swapGrid);
    const rows = Array.isArray(records) ? toList<GridRecord>(records) : undefined;
    const sorted = readSortInfo(sortInfo);
    const pageData = readPaging(paging);
    this.#state.keepAnswer({ records, sortInfo, paging });
    if (sorted) this.#state.updateSortInfo(sorted);
    if (rows) this.#state.forceRecordsUpdate(rows);
    if (rows && pageData && !isSwapped(this.#host.widgetRecord)) {
      this.#state.updateGridPaging(pageData);
    }
    // The page applies the rest. The rows are not to come back from there.
    this.#host.invokeApi("handleWidgetResponse", others, null, {});
    return rows ? this.#place(rows, pageData) : known;
  }

  #place(rows: readonly GridRecord[], pageData: PageData | undefined): RowBlock {
    if (!this.#state.gridView.infiniteGridScrolling || !pageData) {
      return { first: 0, rows, count: rows.length };
    }
    const first = (pageData.currentPage - 1) * this.blockSize;
    return { first, rows, count: Math.max(pageData.totalRecords, first + rows.length) };
  }
}

function describeSort({ colId, direction, isHostCode, isUserSet }: Sort) {
  return { property: colId, direction: direction.toUpperCase(), isHostCode, isUserSet };
}
