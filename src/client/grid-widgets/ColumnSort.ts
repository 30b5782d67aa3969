import { observeFields } from "../../shared/core/observeFields.ts";
import type { GridData, HeaderDescriptor, SortInfo } from "../data-grid/gridData.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { GridRequests } from "./GridRequests.ts";

/** The sort order of a grid. The server sorts the rows. */
export class ColumnSort {
  readonly #widget: Widget;
  readonly #requests: GridRequests;
  readonly #readGridData: () => GridData;
  /** The sort order that was requested last, until the sorted rows have loaded. */
  requestedOrder: SortInfo | undefined = undefined;

  constructor(widget: Widget, requests: GridRequests, readGridData: () => GridData) {
    this.#widget = widget;
    this.#requests = requests;
    this.#readGridData = readGridData;
    observeFields(this);
  }

  get sortInfo(): SortInfo | undefined {
    return this.requestedOrder ?? this.#readGridData().sortInfo;
  }

  /** Returns the direction for the next tap on a header: the largest values first, then the opposite. */
  nextDirectionFor(columnNames: readonly (string | undefined)[]): SortInfo["direction"] {
    const { field, direction } = this.sortInfo ?? {};
    return columnNames.includes(field) && direction === "DESC" ? "ASC" : "DESC";
  }

  /** Requests the rows in another order. If the request fails, the header shows the previous order again. */
  async requestSort(column: HeaderDescriptor, direction: SortInfo["direction"]): Promise<void> {
    const { dataIndex = "", seriesId, type = "dataIndex" } = column;
    const isSwapped = this.#readGridData().rowHeaders !== undefined;
    const { sortInfo } = this;
    const isSameOrder = sortInfo?.field === dataIndex && sortInfo.direction === direction;
    if (this.#requests.isWaiting || isSameOrder) return;
    this.requestedOrder = { field: dataIndex, direction };
    const sort = {
      item1: direction === "ASC" ? "ASCENDING" : "DESCENDING",
      item2: (this.#widget.grid && seriesId) ?? dataIndex,
      // The kind of the id in `item2`. Only row headers can have other kinds than "dataIndex".
      item3: isSwapped ? type : "dataIndex",
    };
    await this.#requests.send({
      parameters: { sort },
      fields: { includeFilters: false },
      mergeOptions: { treatsMessageAsFailure: true },
    });
    this.requestedOrder = undefined;
  }
}
