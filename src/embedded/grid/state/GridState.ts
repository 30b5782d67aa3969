import { makeAutoObservable, observableRef } from "mobx";
import type { JsonObject } from "../../../shared/core/json.ts";
import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { hearApplied } from "../../host/widgets.ts";
import { createInitialGridState } from "./createInitialGridState.ts";
import { compareDrillOrders } from "./drillOrder.ts";
import type { GridData, GridStateValue, GridViewFlags, WidgetData } from "./GridStateValue.ts";
import { changesView, type GridAction, gridReducer } from "./gridReducer.ts";
import { readGridRecord, readSelectedBys } from "./readGridState.ts";
import type { GridRecord, PageData, SortInfo } from "./swapGrid.ts";

/** The grid of a widget. It follows the page's record, and what the grid itself has asked for. */
export class GridState {
  readonly #record: WidgetRecord;
  readonly #onChange: (before: GridStateValue) => void;
  value: GridStateValue;

  /** `onChange` hears of each change, with what was before. */
  constructor(record: WidgetRecord, onChange: (before: GridStateValue) => void) {
    this.#record = record;
    this.#onChange = onChange;
    this.value = createInitialGridState(record);
    makeAutoObservable(this, { value: observableRef }, { autoBind: true });
  }

  /** Follows the record until the returned function is called. */
  attach(): () => void {
    // An answer may have come before the grid was on show.
    if (readGridRecord(this.#record) !== this.value.gridRecord) {
      this.#change(createInitialGridState(this.#record));
    }
    return hearApplied(this.#record, this.#follow);
  }

  /** Another one with each answer that brings another grid. */
  get gridRecord(): unknown {
    return this.value.gridRecord;
  }

  get gridData(): GridData {
    return this.value.gridData;
  }

  get gridView(): GridViewFlags {
    return this.value.gridView;
  }

  get widgetData(): WidgetData {
    return this.value.widgetData;
  }

  /** What is left out stays as it is. */
  updateGridTotals(rowTotals?: readonly GridRecord[], numCheckedMembers?: number): void {
    this.#dispatch({ type: "UPDATE_GRID_TOTALS", data: { rowTotals, numCheckedMembers } });
  }

  updateGridPaging(pageData: PageData): void {
    this.#dispatch({ type: "UPDATE_PAGING_DATA", data: pageData });
  }

  /** Takes a grid over that this widget has asked for. */
  updateSwapGrid(swapGrid: object): void {
    const changed = this.value.gridRecord?.apply(swapGrid);
    if (!changed) return;
    const updatedProps = { swapGrid: changed };
    this.#dispatch({ type: "RECORDS_CHANGED", data: this.#record, updatedProps });
  }

  /**
   * Has the page's record know what this widget has asked for itself. It tells only what differs from
   * what it knows, and would pass over an answer that brings back what was there before.
   */
  keepAnswer(fields: JsonObject): void {
    const given = Object.entries(fields).filter(([, value]) => value !== undefined);
    this.value.gridRecord?.apply(Object.fromEntries(given));
  }

  forceRecordsUpdate(records: readonly GridRecord[]): void {
    this.#dispatch({ type: "FORCE_RECORDS_UPDATE", data: records });
  }

  updateSortInfo(sortInfo: SortInfo): void {
    this.#dispatch({ type: "UPDATE_SORT_INFO", data: sortInfo });
  }

  readonly #follow = (updatedProps: ChangedFields): void => {
    const before = this.value.widgetData.selectedBys;
    const selectedBysData = compareDrillOrders(before, readSelectedBys(this.#record));
    const { drillOrderChanged } = selectedBysData;
    if (!updatedProps.swapGrid && !changesView(updatedProps) && !drillOrderChanged) return;
    this.#dispatch({
      type: "RECORDS_CHANGED",
      data: this.#record,
      updatedProps,
      selectedBysData,
    });
  };

  #dispatch(action: GridAction): void {
    this.#change(gridReducer(this.value, action));
  }

  #change(value: GridStateValue): void {
    const before = this.value;
    this.value = value;
    this.#onChange(before);
  }
}
