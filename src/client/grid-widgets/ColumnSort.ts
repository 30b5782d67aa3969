import { observeFields } from "../../shared/core/observeFields.ts";
import type { GridData, HeaderDescriptor, SortInfo } from "../data-grid/gridData.ts";
import type { Widget } from "../widgets/Widget.ts";
import type { GridRequests } from "./GridRequests.ts";

/** The order of the rows, which the server puts them in. */
export class ColumnSort {
  readonly #widget: Widget;
  readonly #requests: GridRequests;
  readonly #shown: () => GridData;
  /** The order that was asked for and has not come yet. */
  requested: SortInfo | undefined = undefined;

  constructor(widget: Widget, requests: GridRequests, shown: () => GridData) {
    this.#widget = widget;
    this.#requests = requests;
    this.#shown = shown;
    observeFields(this);
  }

  get sortInfo(): SortInfo | undefined {
    return this.requested ?? this.#shown().sortInfo;
  }

  /** The largest values come first; a second tap turns the order around. */
  nextDirection(namesOfColumn: readonly (string | undefined)[]): SortInfo["direction"] {
    const { field, direction } = this.sortInfo ?? {};
    return namesOfColumn.includes(field) && direction === "DESC" ? "ASC" : "DESC";
  }

  /** Asks for the rows in another order. The arrow goes back if there is no answer. */
  async request(column: HeaderDescriptor, direction: SortInfo["direction"]): Promise<void> {
    const { dataIndex = "", seriesId, type = "dataIndex" } = column;
    const isOfRows = this.#shown().rowHeaders !== undefined;
    const { sortInfo } = this;
    const isShown = sortInfo?.field === dataIndex && sortInfo.direction === direction;
    if (this.#requests.isWaiting || isShown) return;
    this.requested = { field: dataIndex, direction };
    const sort = {
      item1: direction === "ASC" ? "ASCENDING" : "DESCENDING",
      item2: (this.#widget.grid && seriesId) ?? dataIndex,
      // Columns are always named by their data index, whatever kind of values they hold.
      item3: isOfRows ? type : "dataIndex",
    };
    await this.#requests.ask({
      parameters: { sort },
      fields: { includeFilters: false },
      merge: { isAllOrNothing: true },
    });
    this.requested = undefined;
  }
}
