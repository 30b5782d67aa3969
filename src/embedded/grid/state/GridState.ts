import { compareStructural } from "mobx";
import { type JsonObject, toList, toObject, withoutNulls } from "../../../shared/core/json.ts";
import { observeFields } from "../../../shared/core/observeFields.ts";
import type { ChangedFields, WidgetRecord } from "../../host/hostPage.ts";
import { onAnswerApplied } from "../../host/widgets.ts";
import type { NeededColumns } from "../columns/addHeaders.ts";
import { createGridStateValue } from "./createGridStateValue.ts";
import { compareDrillOrders } from "./drillOrder.ts";
import { findHeader } from "./findHeader.ts";
import type { GridData, GridStateValue, GridViewFlags, WidgetData } from "./GridStateValue.ts";
import { changesView, nextGridState } from "./nextGridState.ts";
import { readCheckedCount, readGridRecord, readSelectedBys } from "./readGridState.ts";
import { readHeaders } from "./readHeaders.ts";
import type { HeaderInfo } from "./swapGrid.ts";

/** The server's data about a grid, read from the page's record. */
export class GridState {
  readonly #record: WidgetRecord;
  readonly #onApplied: (before: GridStateValue) => void;
  #wasDetached = false;
  value: GridStateValue;

  /** `onApplied` is called with the previous state after each change by the host page. */
  constructor(record: WidgetRecord, onApplied: (before: GridStateValue) => void) {
    this.#record = record;
    this.#onApplied = onApplied;
    this.value = createGridStateValue(record);
    observeFields(this);
  }

  /** Updates the state whenever the page's record changes, until the returned function is called. */
  attach(): () => void {
    // The record may have changed while the grid was not on the page.
    if (this.#wasDetached || readGridRecord(this.#record) !== this.value.gridRecord) {
      this.#setValue(createGridStateValue(this.#record, this.value.needed));
    }
    const end = onAnswerApplied(this.#record, ({ answer, changed }) => {
      this.#onRecordChange(changed);
      this.#dropOldMessage(toObject(answer));
    });
    return () => {
      end();
      this.#wasDetached = true;
    };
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

  /**
   * Changes fields of the grid in the page's record. Undefined ones stay as they are. Unlike a change by the
   * page, this doesn't call `onApplied`.
   */
  updateRecord(swapGrid: JsonObject): void {
    const given = Object.entries(swapGrid).filter(([, value]) => value !== undefined);
    const fields = withoutNulls(Object.fromEntries(given));
    const changed: ChangedFields = {
      swapGrid: readGridRecord(this.#record)?.apply(fields) ?? true,
    };
    this.value = nextGridState(this.value, this.#record, changed);
  }

  /**
   * Adds the columns that expanded rows need. If these are known already, the state stays the same object,
   * because otherwise all cells would be redrawn.
   */
  addColumns({ headers, widths }: NeededColumns): void {
    const before = this.value.needed;
    const needed = {
      headers: { ...before.headers, ...headers },
      widths: { ...before.widths, ...widths },
    };
    if (compareStructural(needed, before)) return;
    const changed: ChangedFields = { swapGrid: { columns: true } };
    this.value = nextGridState({ ...this.value, needed }, this.#record, changed);
  }

  /** The rows in the page's record. */
  get storedRows(): readonly JsonObject[] {
    return toList(readGridRecord(this.#record)?.get("records"));
  }

  /** Changes fields of the header with this id, which may belong to a column or a row. */
  updateHeader(id: string, fields: HeaderInfo): void {
    for (const side of ["columns", "rows"] as const) {
      const structure = readHeaders(readGridRecord(this.#record)?.get(side));
      const header = findHeader(id, structure);
      if (!header) continue;
      const headers = Object.entries(structure?.headerMap ?? {}).map(([key, each]) => {
        return [key, each === header ? { ...header, ...fields } : each];
      });
      this.updateRecord({ [side]: { ...structure, headerMap: Object.fromEntries(headers) } });
    }
  }

  /**
   * The grid shows either a message or rows. But servers that send rows don't always clear an earlier
   * message.
   */
  #dropOldMessage({ swapGrid }: JsonObject): void {
    const { message, records } = toObject(swapGrid);
    if (this.gridData.message && !message && toList(records).length > 0)
      this.updateRecord({ message: "" });
  }

  #onRecordChange(updatedProps: ChangedFields): void {
    const before = this.value.widgetData.selectedBys;
    const selectedBysData = compareDrillOrders(before, readSelectedBys(this.#record));
    const { drillOrderChanged } = selectedBysData;
    if (updatedProps.swapGrid || changesView(updatedProps) || drillOrderChanged) {
      this.#setValue(nextGridState(this.value, this.#record, updatedProps, selectedBysData));
    } else if (updatedProps.context) {
      const gridData = { ...this.gridData, numCheckedMembers: readCheckedCount(this.#record) };
      this.value = { ...this.value, gridData };
    }
  }

  #setValue(value: GridStateValue): void {
    const before = this.value;
    this.value = value;
    this.#onApplied(before);
  }
}
